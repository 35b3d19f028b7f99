import { QZ_UserSession } from './QZ_UserSession.ts';
import { shared } from './shell.ts';

/** The asset host of a production service serves this bucket under its own name. */
export const productionBucket = 'assets.quazel.example';
export const testBucket = 'test-assets.quazel.example';

/** The user names that look after the store; a setting of the build, with commas between them. */
const storeAdministrators: string[] = (import.meta.env.VITE_STORE_ADMINISTRATORS ?? '').split(',');

/** The one place that knows the service's addresses. Those that end with "/" take a path directly. */
export const QZ_Global = {
  serverURL: (): string => shared.service.url || 'http://localhost:8700/',
  websiteURL: (): string => QZ_Global.serverURL(),
  /** Without a slash at its end, like the API server's address. */
  getAppDomain: (): string => new URL(QZ_Global.serverURL()).origin,
  getNodeServerURL: (): string => new URL(QZ_Global.serverURL()).origin,
  powerupServerURL: (): string => at('powerups/'),
  /** The agent server runs on the machine that shows the page when the service does. */
  mcpServerURL: (): string => (isLocal() ? `http://${location.hostname}:3001/` : QZ_Global.serverURL()),
  meetingSocketPath: (): string => '/meeting.io',

  getS3Bucket: (): string => (isLocal() ? testBucket : productionBucket),
  getS3URL: (): string => at('files/'),
  getS3CdnURL: (): string => at('files/'),
  cdnURL: (): string => at('files/'),
  mediaCdnURL: (): string => at('media/'),

  appURL: (): string => companion('Quazel-Apps', ''),
  sitemapURL: (): string => companion('Quazel-SiteMap', 'sitemap/'),
  styleguideURL: (): string => companion('Quazel-StyleGuide', 'styleguide/'),
  pairloomURL: (): string => companion('Quazel-Pairloom', 'pairloom/'),
  glossmarkURL: (): string => companion('Quazel-Glossmark', 'glossmark/'),

  adminAllow: (): boolean => QZ_UserSession.isSignedIn() && storeAdministrators.includes(QZ_UserSession.getUser().username),
};

const isLocal = () => QZ_Global.serverURL().includes('localhost');

const at = (path: string) => QZ_Global.serverURL() + path;

/** A companion application runs in a web server of its own beside a local service. */
const companion = (local: string, hosted: string) => (isLocal() ? `http://localhost:8080/${local}/` : at(hosted));

// The rich-text editor raises this error although its command succeeds.
addEventListener('error', (event) => {
  if (event.message.includes('onBeforeCommand')) event.preventDefault();
});
