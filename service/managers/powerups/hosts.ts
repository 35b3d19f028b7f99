import { powerupHostOf, powerupRoute } from '../../base/embed-hosts.ts';
import type { Service } from '../../Service.ts';

/** Where the page of an installation runs. */
export function pageAddress({ url }: Service, installationid: string): string {
  const address = new URL(powerupRoute.replace(':installationid', installationid).replace('*', ''), url);
  address.hostname = powerupHostOf(installationid);
  return address.href;
}
