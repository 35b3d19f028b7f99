import { QZ_Authentication } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { shared, shell } from '#common/shell.ts';
import { getIframeHost } from '#common/utils/addresses.ts';
import { guidGenerator } from '#common/utils/ids.ts';

const labels = { sitemap: 'Site maps', styleguide: 'Style guides', pairloom: 'Pairloom', glossmark: 'Glossmark' };
type LegacyApp = keyof typeof labels;

/** The older web applications that this service has a host for. */
export function legacyApps(): { name: LegacyApp; label: string }[] {
  return (Object.keys(labels) as LegacyApp[]).filter((name) => shared.service.hosts?.[name]).map((name) => ({ name, label: labels[name] }));
}

/** Opens one in the user's own browser, signed in by a key that serves this once. */
export async function openLegacyApp(name: LegacyApp): Promise<void> {
  const publicid = guidGenerator();
  await QZ_Authentication.addSecureKeyHashSwitchApp(QZ_UserSession.getUser(), publicid, guidGenerator());
  const googleuser = String(await shell.isProviderLogin());
  await shell.openInSystemBrowser(`${getIframeHost(name)}/index.jsp?${new URLSearchParams({ publicid, from: 'nimbuset', googleuser })}`);
}
