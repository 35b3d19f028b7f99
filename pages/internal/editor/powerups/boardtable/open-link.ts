import { QZ_Global } from '#common/QZ_Global.ts';
import { openAddress } from '../../components/base/open-address.ts';

/** A link of a cell. Mail and the service's own files open at once, any other address after a question. */
export function openLink(stored: string): void {
  const address = stored.trim();
  if (!address) return;
  const isDirect = /^mailto:/i.test(address) || address.startsWith(QZ_Global.getS3CdnURL());
  if (isDirect) void qz_main.openURL?.(address);
  else if (/^[^\s/@:]+@[^\s/@]+\.[^\s/@]+$/.test(address)) void qz_main.openURL?.(`mailto:${address}`);
  else openAddress(address);
}
