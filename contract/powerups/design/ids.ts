import { isRecord } from '../../plain-data.ts';

export function guid(): string {
  const id = crypto.randomUUID();
  return id.slice(0, 8) + id.slice(9, 13);
}

/** Whether a value can be part of an SVG id, and stand in a selector. */
export const safeId = (id: unknown): id is string => typeof id === 'string' && /^[\w-]{1,64}$/.test(id);

/** The empty text for what is no id. */
export const cleanId = (id: unknown): string => (safeId(id) ? id : '');

export const someId = (id: unknown): string | undefined => cleanId(id) || undefined;

/** The id of somebody in a page's pictures, made from an id or a name; empty when nothing of it can stand in one. */
export const castId = (name: unknown): string =>
  typeof name === 'string'
    ? name
        .toLowerCase()
        .replace(/[^a-z\d]+/g, '-')
        .replace(/^-/, '')
        .slice(0, 40)
        .replace(/-$/, '')
    : '';

/** Makes the ids that stored pages lack from the places of their things, so that every window finds the same. */
export function idsByPlace(pages: readonly unknown[]): (...place: (string | number)[]) => string {
  const inside = (page: unknown) => (isRecord(page) && Array.isArray(page.els) ? page.els : []);
  const taken = new Set([...pages, ...pages.flatMap(inside)].flatMap((each) => (isRecord(each) ? each.id : [])));
  return (...place) => {
    let id = place.join('-');
    while (taken.has(id)) id += '-';
    taken.add(id);
    return id;
  };
}
