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

/** Makes a family known to the page, perhaps by another name. Its files load when a text needs them; one that the directory lacks may be the system's. */
export async function addWebFamily(family: string, name: string = family): Promise<[face: FontFace, url: string][]> {
  return (await fetchWebFaces(family)).map(({ url, ...descriptors }) => {
    const face = new FontFace(name, `url(${JSON.stringify(url)})`, { ...descriptors, display: 'swap' });
    document.fonts.add(face);
    return [face, url];
  });
}

/** The font files of a family; none where the directory lacks it. */
export async function fetchWebFaces(family: string): Promise<WebFace[]> {
  return (await ask<{ faces: WebFace[] }>(`${facesPath}?${new URLSearchParams({ family })}`)).faces;
}

async function ask<Answer>(path: string): Promise<Answer> {
  const response = await fetchFromService(path).catch(() => undefined);
  if (!response?.ok) throw new Error((await response?.text()) || 'The service did not answer.');
  return response.json();
}
