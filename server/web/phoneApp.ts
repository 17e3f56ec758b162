import { serveStatic } from '@hono/node-server/serve-static'
import { Hono } from 'hono'
import { join } from 'node:path'
import appPackage from '../../rules/appPackage.json'
import { settings } from '../settings'

/** Serves the phone app's updates, and the lists that tell iOS and Android which links to open in the app. */
export const phoneAppUpdatesAndLinks = new Hono()

// A file of the app's newest update, which `npm run publish-update` has put there.
const published = (name: string) =>
  serveStatic({
    path: join(settings.dataFolder, 'appUpgrade', name),
    onFound: (_path, context) => context.header('cache-control', 'no-cache'),
  })
phoneAppUpdatesAndLinks.get(`/appUpgrade/${appPackage.id}.wgt`, published('package.wgt'))
phoneAppUpdatesAndLinks.get('/appUpgrade/appVersion.txt', published('appVersion.txt'), (context) => context.json({}))

const { id, appleTeamId, androidCertificates } = settings.phoneApp

/**
 * Tells iPhones which links open in the app: those to shared pages (/office/home/main?goto=…), and those under /app/,
 * which lead back from WeChat.
 */
phoneAppUpdatesAndLinks.get('/.well-known/apple-app-site-association', (context) => {
  if (!appleTeamId) return context.notFound()
  const components = [{ '/': '/office/home/main' }, { '/': '/app/*' }]
  return context.json({ applinks: { details: [{ appIDs: [`${appleTeamId}.${id}`], components }] } })
})

phoneAppUpdatesAndLinks.get('/.well-known/assetlinks.json', (context) => {
  if (!androidCertificates.length) return context.notFound()
  const target = { namespace: 'android_app', package_name: id, sha256_cert_fingerprints: androidCertificates }
  return context.json([{ relation: ['delegate_permission/common.handle_all_urls'], target }])
})
