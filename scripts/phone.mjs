// Creates the Android and iOS projects of the phone app, from scratch each time.
import { execSync } from 'node:child_process'
import { appendFileSync, cpSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { oldestPhones } from './oldestPhones.mjs'
import { installPackages } from './prepare.mjs'

installPackages()
const { default: sharp } = await import('sharp')
const { buildPhoneApp, setting } = await import('./buildPhoneApp.mjs')
const { findOrCreatePublicKey } = await import('./signUpdate.mjs')

/** Folder of the projects. It must be in the root folder: the projects find "node_modules" beside it. */
const folder = process.env.PHONE_PROJECTS ?? 'phone'
const { name, version } = JSON.parse(readFileSync('rules/appPackage.json', 'utf8'))
const { minVersion } = JSON.parse(readFileSync('rules/phonePlugins.json', 'utf8'))
if (version < minVersion) {
  console.error(
    `Set "version" in rules/appPackage.json to ${minVersion} or later: phones with ${version} would get no updates.`,
  )
  process.exit(1)
}
if (/:\d+\/*$/.test(setting('PUBLIC_URL'))) {
  console.error('PUBLIC_URL must not have a port: phones would open links in the browser instead of the app.')
  process.exit(1)
}
const appId = setting('PHONE_APP_ID')
const weChatId = setting('WECHAT_PHONE_APP_ID')
const appleTeamId = setting('APPLE_TEAM_ID')
const site = await buildPhoneApp()
const { host } = new URL(site)

/** The colour of the bars, of the start screen and behind a page that is pulled down. */
const background = '#F8F8F8'

const config = {
  appId,
  appName: name,
  webDir: '../dist/phone',
  backgroundColor: background,
  android: { minWebViewVersion: oldestPhones.android },
  // Lets people enlarge pages with two fingers.
  ios: { zoomEnabled: true },
  // Lets the app show pages of the server in a frame, such as printed documents.
  server: { allowNavigation: [host] },
  plugins: {
    CapacitorUpdater: {
      autoUpdate: false,
      // Empty addresses keep the plugin from contacting its maker's servers.
      updateUrl: '',
      statsUrl: '',
      channelUrl: '',
      publicKey: findOrCreatePublicKey(setting('UPDATE_KEY')),
      responseTimeout: 60,
    },
    CapacitorWechat: { appId: weChatId, universalLink: `${site}/app/` },
    SplashScreen: { launchAutoHide: false, launchFadeOutDuration: 0, backgroundColor: background, showSpinner: true },
    SystemBars: { style: 'LIGHT', initialViewportFitValueHint: 'cover' },
  },
}

rmSync(folder, { recursive: true, force: true })
mkdirSync(folder)
writeFileSync(`${folder}/capacitor.config.json`, JSON.stringify(config, null, 2))
// Capacitor looks for its plugins in the `dependencies` of the project's package.json.
const { dependencies } = JSON.parse(readFileSync('package.json', 'utf8'))
writeFileSync(`${folder}/package.json`, JSON.stringify({ name, version: '1.0.0', dependencies }))
mendWeChatPlugin()
const capacitor = 'node ../node_modules/@capacitor/cli/bin/capacitor'
const addProjects = `${capacitor} add android && ${capacitor} add ios`
// Capacitor refuses Node versions below 22.
const isNodeNewEnough = Number(process.versions.node.split('.')[0]) >= 22
execSync(
  isNodeNewEnough ? addProjects : `npx --yes --loglevel=error --ignore-scripts=false -p node@22 -c "${addProjects}"`,
  { cwd: folder, stdio: ['ignore', 'ignore', 'inherit'] },
)

/**
 * Replaces texts in a file. Throws if one is missing: then Capacitor's projects have changed, and this script must
 * follow.
 */
function change(path, ...changes) {
  let content = readFileSync(path, 'utf8')
  for (const [old, text] of changes) {
    if (!content.includes(old)) throw new Error(`${path} doesn't contain "${old}" any more: adapt scripts/phone.mjs`)
    content = content.replaceAll(old, () => text)
  }
  writeFileSync(path, content)
}

/**
 * Corrects a copy of the WeChat plugin, which Capacitor prefers to the original. Remove each correction once a release
 * later than 8.0.38 contains it.
 */
function mendWeChatPlugin() {
  const plugin = 'node_modules/@capgo/capacitor-wechat'
  cpSync(plugin, `${folder}/${plugin}`, { recursive: true })
  // Lets the app's `WXEntryActivity` see WeChat's SDK. Otherwise it doesn't compile: the plugin's class that it extends
  // implements an interface of the SDK.
  change(`${folder}/${plugin}/android/build.gradle`, ['implementation "com.tencent', 'api "com.tencent'])
  const swift = `${folder}/${plugin}/ios/Sources/CapacitorWechatPlugin`
  // The plugin waits for a notification that Capacitor never posts, so iPhones lose WeChat's reply.
  change(
    `${swift}/CapacitorWechatPlugin.swift`,
    ['Notification.Name("capacitorContinueUserActivity")', '.capacitorOpenUniversalLink'],
    [
      'let activity = object["userActivity"] as? NSUserActivity else {\n            return\n        }\n',
      `let url = object["url"] as? URL else {
            return
        }
        let activity = NSUserActivity(activityType: NSUserActivityTypeBrowsingWeb)
        activity.webpageURL = url
`,
    ],
  )
  // Replaces `sendAuthReq`, which reports a failure as soon as WeChat opens: the plugin would give up the sign-in.
  change(`${swift}/CapacitorWechat+Operations.swift`, [
    'WXApi.sendAuthReq(req, viewController: presenter, delegate: self) {',
    'WXApi.send(req) {',
  ])
}

function write(path, content) {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
}

// --- Android ---
const android = `${folder}/android/app`
const java = join(android, 'src/main/java', ...appId.split('.'))

change(`${android}/build.gradle`, ['versionCode 1', `versionCode ${version}`], ['"1.0"', `"${version}"`])
change(
  `${android}/src/main/AndroidManifest.xml`,
  // Android would copy the person's session into the cloud.
  ['android:allowBackup="true"', 'android:allowBackup="false"'],
  [
    '        </activity>\n',
    `            <intent-filter android:autoVerify="true">
                <action android:name="android.intent.action.VIEW" />
                <category android:name="android.intent.category.DEFAULT" />
                <category android:name="android.intent.category.BROWSABLE" />
                <data android:scheme="https" android:host="${host}" android:path="/office/home/main" />
            </intent-filter>
        </activity>

        <activity
            android:name=".wxapi.WXEntryActivity"
            android:exported="true"
            android:launchMode="singleTask"
            android:taskAffinity="${appId}"
            android:theme="@android:style/Theme.Translucent.NoTitleBar" />
`,
  ],
  [
    '    <!-- Permissions -->\n',
    `    <!-- Pages of the app scan codes with the camera. -->
    <uses-permission android:name="android.permission.CAMERA" />
    <uses-feature android:name="android.hardware.camera" android:required="false" />
    <!-- Clocking in and recording visits need the position. -->
    <uses-permission android:name="android.permission.ACCESS_COARSE_LOCATION" />
    <uses-permission android:name="android.permission.ACCESS_FINE_LOCATION" />
    <uses-feature android:name="android.hardware.location.gps" android:required="false" />
    <!-- Other apps that this one opens: WeChat, the camera and the video recorder. -->
    <queries>
        <package android:name="com.tencent.mm" />
        <intent>
            <action android:name="android.media.action.IMAGE_CAPTURE" />
        </intent>
        <intent>
            <action android:name="android.media.action.VIDEO_CAPTURE" />
        </intent>
    </queries>
`,
  ],
)
// The app has no dark mode, even on phones that are set to dark.
change(`${android}/src/main/res/values/styles.xml`, [
  'Theme.AppCompat.DayNight.NoActionBar">',
  'Theme.AppCompat.Light.NoActionBar">\n        <item name="android:windowBackground">@color/bars</item>',
])
write(
  `${android}/src/main/res/values/bars.xml`,
  `<?xml version="1.0" encoding="utf-8"?>\n<resources>\n    <color name="bars">${background}</color>\n</resources>\n`,
)
change(`${android}/src/main/res/values/ic_launcher_background.xml`, ['#FFFFFF', '#E64340'])
write(
  `${java}/MainActivity.java`,
  `package ${appId};

import android.os.Build;
import android.os.Bundle;
import androidx.activity.EdgeToEdge;
import com.getcapacitor.BridgeActivity;

public class MainActivity extends BridgeActivity {
    @Override
    public void onCreate(Bundle savedInstanceState) {
        EdgeToEdge.enable(this);
        // After Android has ended the app, it starts it again with the link that had started it before.
        if (savedInstanceState != null) getIntent().setData(null);
        super.onCreate(savedInstanceState);
        // Keeps payslips out of the list of open apps. Unlike FLAG_SECURE, this allows screenshots.
        if (Build.VERSION.SDK_INT >= Build.VERSION_CODES.TIRAMISU) setRecentsScreenshotEnabled(false);
    }
}
`,
)
// WeChat sends its replies to the class `wxapi.WXEntryActivity` of the app.
write(
  `${java}/wxapi/WXEntryActivity.java`,
  `package ${appId}.wxapi;

import ee.forgr.plugin.capacitor_wechat.WechatResponseActivity;

public class WXEntryActivity extends WechatResponseActivity {}
`,
)

// --- iOS ---
const ios = `${folder}/ios/App`
const text = (value) => `<string>${value}</string>`
const list = (...texts) => `<array>${texts.map(text).join('')}</array>`
const locationUse = '用于打卡、签到和查看附近的客户'
const facts = {
  NSCameraUsageDescription: text('用于扫描条码，以及拍摄照片和视频，添加到您的单据中'),
  NSFaceIDUsageDescription: text('用于打开您的工资条'),
  NSLocationWhenInUseUsageDescription: text(locationUse),
  // Never shown, but App Store Connect demands it: the position plugin could also work in the background.
  NSLocationAlwaysAndWhenInUseUsageDescription: text(locationUse),
  NSMicrophoneUsageDescription: text('用于录制视频的声音，添加到您的单据中'),
  NSPhotoLibraryUsageDescription: text('用于从相册中选择图片，添加到您的单据中'),
  NSPhotoLibraryAddUsageDescription: text('用于把图片保存到您的相册'),
  CFBundleLocalizations: list('zh_CN'),
  LSApplicationQueriesSchemes: list('weixin', 'weixinULAPI', 'weixinURLParamsAPI'),
  UIUserInterfaceStyle: text('Light'),
  ...(weChatId && {
    CFBundleURLTypes: `<array><dict><key>CFBundleURLName</key>${text('weixin')}<key>CFBundleURLSchemes</key>${list(weChatId)}</dict></array>`,
  }),
}
change(
  `${ios}/App/Info.plist`,
  ['<string>en</string>', '<string>zh_CN</string>'],
  [
    '<plist version="1.0">\n<dict>\n',
    `<plist version="1.0">\n<dict>\n${Object.entries(facts)
      .map(([key, value]) => `\t<key>${key}</key>\n\t${value}\n`)
      .join('')}`,
  ],
)
const buildSettings = {
  CODE_SIGN_ENTITLEMENTS: 'App/App.entitlements',
  ...(appleTeamId && { DEVELOPMENT_TEAM: appleTeamId }),
  // WeChat's SDK extends classes of iOS and uses the C++ library. Without these flags, signing in with WeChat crashes.
  OTHER_LDFLAGS: '"$(inherited) -ObjC -lc++"',
  // Otherwise Xcode also embeds an empty copy of WeChat's SDK, and App Store Connect refuses the app.
  PACKAGE_SKIP_AUTO_EMBEDDING_STATIC_BINARY_FRAMEWORKS: 'YES',
}
const project = `${ios}/App.xcodeproj/project.pbxproj`
change(
  project,
  ['MARKETING_VERSION = 1.0;', `MARKETING_VERSION = ${version};`],
  ['CURRENT_PROJECT_VERSION = 1;', `CURRENT_PROJECT_VERSION = ${version};`],
  ['IPHONEOS_DEPLOYMENT_TARGET = 15.0;', `IPHONEOS_DEPLOYMENT_TARGET = ${oldestPhones.ios}.0;`],
  ['TARGETED_DEVICE_FAMILY = "1,2";', 'TARGETED_DEVICE_FAMILY = 1;'],
  [
    'INFOPLIST_FILE = App/Info.plist;',
    `INFOPLIST_FILE = App/Info.plist;${Object.entries(buildSettings)
      .map(([key, value]) => `\n\t\t\t\t${key} = ${value};`)
      .join('')}`,
  ],
)
write(
  `${ios}/App/App.entitlements`,
  `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
	<key>com.apple.developer.applesignin</key>
	${list('Default')}
	<key>com.apple.developer.networking.wifi-info</key>
	<true/>
	<key>com.apple.developer.associated-domains</key>
	${list(`applinks:${host}`)}
</dict>
</plist>
`,
)
addPrivacyManifest()
change(`${ios}/App/SceneDelegate.swift`, ['= CAPBridgeViewController()', '= AppViewController()'])
appendFileSync(`${ios}/App/SceneDelegate.swift`, readFileSync('scripts/AppViewController.swift'))

/** Adds the file without which App Store Connect refuses the app. */
function addPrivacyManifest() {
  const name = 'PrivacyInfo.xcprivacy'
  cpSync(`scripts/${name}`, `${ios}/App/${name}`)
  // Xcode leaves out files without four entries in the project: copies those of config.xml, with other ids.
  const copyEntry = (entry) =>
    entry.replaceAll('config.xml', name).replace(/\b[\dA-F]{24}\b/g, (id) => `F${id.slice(1)}`)
  const entries = readFileSync(project, 'utf8')
  writeFileSync(
    project,
    entries.replace(/.* config\.xml .*\n/g, (entry) => entry + copyEntry(entry)),
  )
}

// --- Icons and start screens ---
/** Replaces a picture by the app's icon, in the same size. */
async function draw(path) {
  const { width, height } = await sharp(path).metadata()
  const isStartScreen = /splash/.test(path)
  const share = isStartScreen ? 0.25 : path.includes('foreground') ? 0.6 : 1
  const size = Math.round(Math.min(width, height) * share)
  const sign = await sharp('app/public/icon.svg', { density: (72 * size) / 64 })
    .resize(size, size)
    .png()
    .toBuffer()
  const ground = isStartScreen ? background : path.includes('AppIcon') ? '#E64340' : '#0000'
  const picture = sharp({ create: { width, height, channels: 4, background: ground } }).composite([{ input: sign }])
  const isOpaque = ground !== '#0000'
  writeFileSync(path, await (isOpaque ? sharp(await picture.png().toBuffer()).removeAlpha() : picture).png().toBuffer())
}
const pictures = readdirSync(folder, { recursive: true }).filter((path) =>
  /(ic_launcher\w*|splash[\w-]*|AppIcon[^/]*)\.png$/.test(path),
)
await Promise.all(pictures.map((path) => draw(join(folder, path))))

console.log(`The projects of ${name} ${version} for ${site} are in ${folder}/android and ${folder}/ios.`)
