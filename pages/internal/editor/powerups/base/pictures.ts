import type { PowerUpEditor } from './PowerUpEditor.ts';

/** A stored text for a template of the store, which has the pictures of the project too; null when it names none, or cannot be read. */
export function picturesInStore({ projectObj }: PowerUpEditor, data: string, storeTemplateID: string, isEncoded = true): string | null {
  const { company, id } = projectObj ?? {};
  const folder = `/lattico/company/${company}/projects/${id}/images/`;
  try {
    const text = isEncoded ? decodeURIComponent(data ?? '') : data;
    const moved = text.replaceAll(folder, `/lattico/store/${storeTemplateID}/images/`);
    if (moved === text) return null;
    return isEncoded ? encodeURIComponent(moved) : moved;
  } catch {
    return null;
  }
}
/** An icon of the libraries by its path, on whatever host they are now; any other address stays. */
export const iconPath = (address: string): string => /\/svg\/[\w-]+\/[^/?#]+\.svg$/.exec(address)?.[0] ?? address;

/** The files of the project's library among the addresses of pictures. */
export function libraryFiles(addresses: readonly string[]): string[] {
  const ids = addresses.map((address) => /(?:^|\/projects\/[^/]+\/images\/)([\w-][\w.-]*)$/.exec(address)?.[1] ?? '');
  return [...new Set(ids.filter(Boolean))];
}
