/**
 * Opens the phone's settings for this app, and resolves when the person is back. On Android, "Location" opens those in
 * which positioning is switched on for the whole phone.
 */
export async function openPhoneSettings(section: 'ApplicationDetails' | 'Location' = 'ApplicationDetails') {
  const { AndroidSettings, IOSSettings, NativeSettings } = await import('capacitor-native-settings')
  const options = { optionAndroid: AndroidSettings[section], optionIOS: IOSSettings.App }
  // On Android, `open` ends only when the person comes back: listening afterwards could be too late.
  await Promise.all([returned(), NativeSettings.open(options)])
}

const returned = () =>
  new Promise<void>((resolve) => {
    document.addEventListener('visibilitychange', function notice() {
      if (document.hidden) return
      document.removeEventListener('visibilitychange', notice)
      resolve()
    })
  })
