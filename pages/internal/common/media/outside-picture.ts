import { outsidePicturePath } from '#contract/outside-picture.ts';
import { QZ_Global } from '../QZ_Global.ts';

/**
 * Where a text shows a picture from. One that lies elsewhere comes through the service: else whoever has written the text would learn who
 * reads it, and from where.
 */
export function seenThroughService(address: string): string {
  const service = QZ_Global.getNodeServerURL();
  const isOurs = [service, QZ_Global.getS3CdnURL(), globalThis.location?.origin].some((own) => own && address.startsWith(own));
  if (isOurs || !/^(?:https?:)?\/\//i.test(address.trim())) return address;
  const absolute = new URL(address.trim(), 'https://none').href;
  return `${service}/${outsidePicturePath}?${new URLSearchParams({ u: absolute })}`;
}
