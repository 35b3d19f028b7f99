import { directoryPath, facesPath, type WebFace, type WebFamily } from '#contract/web-fonts.ts';
import { fetchFromService } from '../remote.ts';

let directory: Promise<WebFamily[]> | undefined;

/**
 * The families of the directory, the most popular first. Those that hold signs in place of letters are left out. They are fetched
 * once for all who ask, and again after a request that has failed.
 */
export function fetchWebFamilies(): Promise<WebFamily[]> {
  directory ??= ask<{ items: WebFamily[] }>(`${directoryPath}?sort=popularity`).then(
    ({ items }) => items.filter(({ family }) => !family.includes('Material')),
    (error) => {
      directory = undefined;
      throw error;
    },
  );
  return directory;
}

/** In milliseconds: a slow line does not keep a family from the page. */
const faceTime = 3000;

/**
 * Makes a family known to the page, perhaps by another name. With it, and with each face that comes later, the browser lays out all texts anew:
 * so the letters that most of them need are there before. Other files load when a text needs them. A family that the directory lacks may be the
 * system's.
 */
export async function addWebFamily(family: string, name: string = family): Promise<[face: FontFace, url: string][]> {
  const faces = (await fetchWebFaces(family)).map(({ url, ...descriptors }): [face: FontFace, url: string] => {
    return [new FontFace(name, `url(${JSON.stringify(url)})`, { ...descriptors, display: 'swap' }), url];
  });
  const loading = faces.flatMap(([face]) => (isUsual(face) ? face.load() : []));
  await Promise.race([Promise.allSettled(loading), new Promise((resolve) => setTimeout(resolve, faceTime))]);
  for (const [face] of faces) document.fonts.add(face);
  return faces;
}

/** Upright regular or bold letters, among them the Latin ones. */
const isUsual = ({ style, weight, unicodeRange }: FontFace) =>
  style === 'normal' && ['400', '700'].includes(weight) && unicodeRange.startsWith('U+0-');

/** The font files of a family; none where the directory lacks it. */
export async function fetchWebFaces(family: string): Promise<WebFace[]> {
  return (await ask<{ faces: WebFace[] }>(`${facesPath}?${new URLSearchParams({ family })}`)).faces;
}

async function ask<Answer>(path: string): Promise<Answer> {
  const response = await fetchFromService(path).catch(() => undefined);
  if (!response?.ok) throw new Error((await response?.text()) || 'The service did not answer.');
  return response.json();
}
