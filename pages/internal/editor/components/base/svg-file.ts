import { seenThroughService } from '#common/media/outside-picture.ts';
import { artworkURL } from '#common/records/asset-addresses.ts';
import { fetchFromService } from '#common/remote.ts';
import { sanitizeSvgData } from '#common/utils/sanitise.ts';
import { type Paints, readPaints } from './recolouring.ts';

/** A vector picture as it was fetched. */
export interface SvgFile {
  readonly width: number;
  readonly height: number;
  readonly paints: Paints;
  /** A harmless element with ids of its own, which fills its parent. */
  create(): SVGSVGElement;
}

export const noSvg = 'This file is no SVG picture.';

const requests = new Map<string, Promise<SvgFile>>();
const files = new Map<string, SvgFile>();

/** The address of a stored path of the libraries, such as "/svg/default/home.svg", or of a picture that lies anywhere. */
export const svgAddress = (path: string): string => (/^\/(?!\/)/.test(path) ? artworkURL(path.slice(1)) : seenThroughService(path));

/** Each file is fetched and examined once. Rejects with a sentence for the user, and then the next call tries again. */
export function loadSvg(path: string): Promise<SvgFile> {
  const request = requests.get(path) ?? fetchSvg(path);
  requests.set(path, request);
  request.catch(() => requests.delete(path));
  return request;
}

/** A file that has arrived. */
export const loadedSvg = (path: string): SvgFile | undefined => files.get(path);

async function fetchSvg(path: string): Promise<SvgFile> {
  const address = svgAddress(path);
  const response = await fetchFromService(address).catch(() => fetchBrought(address));
  if (!response?.ok) throw new Error('This picture could not be fetched.');
  const file = readSvg(await response.text());
  files.set(path, file);
  return file;
}

/** A file that was exported from the service has what it shows of the libraries, for when they are out of reach. */
async function fetchBrought(address: string): Promise<Response | undefined> {
  const [libraries, folder] = [artworkURL(''), globalThis.qz_main?.fileProjDir];
  if (!folder || !address.startsWith(libraries)) return undefined;
  return fetch(`${folder}/library/${address.slice(libraries.length)}`).catch(() => undefined);
}

function readSvg(text: string): SvgFile {
  const source = new DOMParser().parseFromString(text, 'image/svg+xml');
  const root = source.documentElement;
  if (!(root instanceof SVGSVGElement) || source.querySelector('parsererror')) throw new Error(noSvg);
  const length = (name: string) => Number(root.getAttribute(name)?.replace(/px$/, ''));
  const width = length('width') || root.viewBox.baseVal?.width || 100;
  const height = length('height') || root.viewBox.baseVal?.height || 100;
  const create = () => {
    const holder = Object.assign(document.createElement('div'), { innerHTML: sanitizeSvgData(text) });
    const svg = holder.querySelector('svg');
    if (!svg) throw new Error(noSvg);
    if (!svg.hasAttribute('viewBox')) svg.setAttribute('viewBox', `0 0 ${width} ${height}`);
    Object.assign(svg.style, { display: 'block', position: 'static', width: '100%', height: '100%', color: '#000000' });
    return svg;
  };
  return { width, height, paints: readPaints(create()), create };
}
