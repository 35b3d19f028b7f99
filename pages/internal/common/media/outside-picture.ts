import { outsidePicturePath } from '#contract/outside-picture.ts';
import { QZ_Global } from '../QZ_Global.ts';

/**
 * The address from which a picture or a PDF is loaded. One of another host comes through the service: else whoever has put its address there would
 * learn who looks, and from where.
 */
export function seenThroughService(address: string): string {
  if (!/^\s*(?:https?:)?\/\//i.test(address)) return address;
  // Words that were copied where they show bring along the address at which that window had their picture.
  const onWeb = addressOnWeb(address);
  const { origin, href } = URL.parse(onWeb, 'https://none') ?? {};
  const own = [QZ_Global.getNodeServerURL(), QZ_Global.getS3CdnURL(), globalThis.location?.href];
  if (!href || own.some((each) => each && new URL(each).origin === origin)) return onWeb;
  return `${outsidePictures()}?${new URLSearchParams({ u: href })}`;
}

/**
 * Where the service answers them. A browser has six connections to a name without HTTP/2, and pictures whose host never answers would hold up all
 * calls there: the application has them from the other name of its own machine.
 */
export function outsidePictures(): string {
  const service = QZ_Global.getNodeServerURL();
  const isOwnPage = globalThis.location?.origin === new URL(service).origin;
  return `${isOwnPage ? service : service.replace('//localhost:', '//127.0.0.1:')}/${outsidePicturePath}`;
}

/** The address on the web that `seenThroughService` was given; any other as it is. */
export function addressOnWeb(shown: string): string {
  const { pathname, searchParams } = URL.parse(shown) ?? {};
  const address = pathname?.endsWith(`/${outsidePicturePath}`) && URL.parse(searchParams?.get('u') ?? '');
  return address && /^https?:$/.test(address.protocol) ? address.href : shown;
}
