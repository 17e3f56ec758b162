
// Additions to Capacitor's view controller on iPhones. `npm run phone` appends this file to SceneDelegate.swift.
import AuthenticationServices
import WebKit

class AppViewController: CAPBridgeViewController, WKScriptMessageHandler {
    override func capacitorDidLoad() {
        bridge?.registerPluginInstance(AppleSignInPlugin())
        // Lets people go back with a swipe from the left edge.
        webView?.allowsBackForwardNavigationGestures = true
        webView?.configuration.userContentController.add(self, name: "swipeBack")
    }

    /// Turns the swipe off while a payslip is open, and on again: app/phone/lock.ts sends true or false.
    func userContentController(_ controller: WKUserContentController, didReceive message: WKScriptMessage) {
        webView?.allowsBackForwardNavigationGestures = message.body as? Bool ?? true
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
