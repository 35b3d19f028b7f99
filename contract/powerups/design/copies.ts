import type { DesignDocument } from './document.ts';
import { cleanEl, type DesignElement } from './elements.ts';
import { guid } from './ids.ts';

/** The ids that are taken in a design: no two elements have the same one. */
export const takenIds = ({ pages }: DesignDocument): Set<string> => new Set(pages.flatMap(({ els }) => els.map(({ id }) => id)));

/**
 * Elements with ids that are not `taken`, and these then are. A connector joins the copies of what it joined, and a group becomes one of its
 * own. What is no element is left out.
 */
export function elementsWithNewIds(given: readonly unknown[], taken: Set<string>, groupFor: (g: string) => string = guid): DesignElement[] {
  const [ids, groups] = [new Map<unknown, string>(), new Map<string, string>()];
  const els = given.flatMap((each) => {
    const element = cleanEl({ ...Object(each), id: undefined }, taken);
    // What has no id is the end of no connector.
    const { id } = Object(each);
    if (element && id !== undefined) ids.set(id, element.id);
    return element ?? [];
  });
  for (const element of els) {
    if (element.g) element.g = groups.get(element.g) ?? groups.set(element.g, groupFor(element.g)).get(element.g);
    if (element.type !== 'line') continue;
    const [from, to] = [ids.get(element.from), ids.get(element.to)];
    if (from && to) Object.assign(element, { from, to });
  }
  return els;
}
