import { type DesignDocument, pageOf } from './document.ts';
import { cleanEl, type DesignElement, type ElementOf } from './elements.ts';
import { guid } from './ids.ts';
import { chosenElements } from './layers.ts';
import { routeConnector } from './lines.ts';

/** The two boxes that an arrow can join: of a group its largest. Nothing unless there are two things, and a box in each. */
export function connectEnds(els: readonly DesignElement[], ids: readonly string[]): [DesignElement, DesignElement] | undefined {
  const units = new Map<string, DesignElement[]>();
  for (const element of chosenElements(els, ids)) {
    const unit = element.g === undefined ? element.id : `group ${element.g}`;
    units.set(unit, [...(units.get(unit) ?? []), element]);
  }
  const largest = (members: readonly DesignElement[]) =>
    members.filter(({ type }) => type !== 'line').sort((one, other) => other.w * other.h - one.w * one.h)[0];
  const [from, to] = Array.from(units.values(), largest);
  return from && to && units.size === 2 ? [from, to] : undefined;
}

/** An arrow from the one to the other. Its ends lie behind both. Answers its id. */
export function connectElements(document: DesignDocument, { ids }: { ids: readonly string[] }): string | undefined {
  const page = pageOf(document);
  const ends = page && connectEnds(page.els, ids);
  if (!ends) return undefined;
  const [from, to] = ends;
  const sw = Math.max(2, Math.round(Math.min(page.w, page.h) * 0.004));
  const line = cleanEl({ id: guid(), type: 'line', color: '#475569', sw, cap2: 'arrow', from: from.id, to: to.id }) as ElementOf<'line'>;
  routeConnector(line, page);
  page.els.splice(Math.min(page.els.indexOf(from), page.els.indexOf(to)), 0, line);
  return line.id;
}
