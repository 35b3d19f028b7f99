import { outsidePicturePath } from '#contract/outside-picture.ts';
import { QZ_Global } from '../QZ_Global.ts';

/**
 * The address from which a picture or a PDF is loaded. One of another host comes through the service: else whoever has put its address there would
 * learn who looks, and from where.
 */
export function seenThroughService(address: string): string {
  if (!/^(?:https?:)?\/\//i.test(address.trim()) || !URL.canParse(address.trim(), 'https://none')) return address;
  const { origin, href } = new URL(address.trim(), 'https://none');
  const service = QZ_Global.getNodeServerURL();
  const own = [service, QZ_Global.getS3CdnURL(), globalThis.location?.href].filter(Boolean).map((each) => new URL(each).origin);
  return own.includes(origin) ? address : `${service}/${outsidePicturePath}?${new URLSearchParams({ u: href })}`;
}

/** The address on the web that `seenThroughService` was given; any other as it is. */
export function addressOnWeb(shown: string): string {
  const { pathname, searchParams } = URL.parse(shown) ?? {};
  return (pathname?.endsWith(`/${outsidePicturePath}`) && searchParams?.get('u')) || shown;
}
