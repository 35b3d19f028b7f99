import { powerupHostOf, powerupRoute } from '../../base/embed-hosts.ts';
import type { Service } from '../../Service.ts';

/** The address of the page on which an installed power-up runs. */
export function pageAddress({ url }: Service, installationid: string): string {
  const address = new URL(powerupRoute.replace(':installationid', installationid).replace('*', ''), url);
  address.hostname = powerupHostOf(installationid);
  return address.href;
}
