
// Additions to Capacitor's view controller on iPhones. `npm run phone` appends this file to SceneDelegate.swift.
import AuthenticationServices
import WebKit

class AppViewController: CAPBridgeViewController, WKScriptMessageHandler {
    private let cover = UIView()

    override func capacitorDidLoad() {
        bridge?.registerPluginInstance(AppleSignInPlugin())
        // Lets people go back with a swipe from the left edge.
        webView?.allowsBackForwardNavigationGestures = true
        webView?.configuration.userContentController.add(self, name: "swipeBack")
        let center = NotificationCenter.default
        center.addObserver(self, selector: #selector(coverPayslip), name: UIApplication.willResignActiveNotification, object: nil)
        center.addObserver(self, selector: #selector(uncover), name: UIApplication.didBecomeActiveNotification, object: nil)
    }

    /// Turns the swipe off while a payslip is open, and on again: app/phone/lock.ts sends true or false. While the swipe is
    /// off, the iPhone takes no snapshots of pages for it.
    func userContentController(_ controller: WKUserContentController, didReceive message: WKScriptMessage) {
        webView?.allowsBackForwardNavigationGestures = message.body as? Bool ?? true
    }

    /// Keeps payslips out of the list of open apps, which shows a snapshot of each app.
    @objc private func coverPayslip() {
        guard let window = view.window, webView?.allowsBackForwardNavigationGestures == false else { return }
        cover.backgroundColor = webView?.backgroundColor
        cover.frame = window.bounds
        window.addSubview(cover)
    }

    @objc private func uncover() {
        cover.removeFromSuperview()
    }
}

@objc(AppleSignInPlugin)
public class AppleSignInPlugin: CAPPlugin, CAPBridgedPlugin {
    public let identifier = "AppleSignInPlugin"
    public let jsName = "AppleSignIn"
    public let pluginMethods: [CAPPluginMethod] = [
        CAPPluginMethod(name: "signIn", returnType: CAPPluginReturnPromise)
    ]
    private var waiting: CAPPluginCall?

    @objc func signIn(_ call: CAPPluginCall) {
        waiting = call
        DispatchQueue.main.async {
            let request = ASAuthorizationAppleIDProvider().createRequest()
            request.requestedScopes = [.fullName]
            let controller = ASAuthorizationController(authorizationRequests: [request])
            controller.delegate = self
            controller.presentationContextProvider = self
            controller.performRequests()
        }
    }
}

extension AppleSignInPlugin: ASAuthorizationControllerDelegate, ASAuthorizationControllerPresentationContextProviding {
    public func presentationAnchor(for controller: ASAuthorizationController) -> ASPresentationAnchor {
        return bridge?.viewController?.view.window ?? ASPresentationAnchor()
    }

    public func authorizationController(controller: ASAuthorizationController, didCompleteWithAuthorization authorization: ASAuthorization) {
        waiting?.resolve()
    }

    public func authorizationController(controller: ASAuthorizationController, didCompleteWithError error: Error) {
        waiting?.reject(error.localizedDescription)
    }
}
