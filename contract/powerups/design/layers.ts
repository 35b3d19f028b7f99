import { clamp } from '../../clamp.ts';
import { cutText } from '../../cut-text.ts';
import { elementsWithNewIds, takenIds } from './copies.ts';
import { type DesignDocument, type DesignPage, dissolveSingles, pageOf } from './document.ts';
import type { DesignElement, ElementOf } from './elements.ts';
import { rounded } from './fields.ts';
import { guid } from './ids.ts';
import { lineBand, routeConnector } from './lines.ts';
import { scaleElement } from './resizing.ts';

/** A group, where an element could stand: no element has such an id. */
export const groupId = (g: string): string => `group:${g}`;
const groupOf = (id: string | undefined) => (id?.startsWith('group:') ? id.slice(6) : undefined);

/** The elements of these ids, in the order of the page; a group stands for its members. */
export function chosenElements(els: readonly DesignElement[], ids: readonly string[]): DesignElement[] {
  const chosen = new Set(ids);
  return els.filter(({ id, g }) => chosen.has(id) || (g !== undefined && chosen.has(groupId(g))));
}

/** What is written on the boxes of a diagram, which connectors join, with the box of each. It goes where that goes. */
export function labelsOf(els: readonly DesignElement[]): ReadonlyMap<DesignElement, DesignElement> {
  const ends = new Set(els.flatMap((element) => (element.type === 'line' ? [element.from, element.to] : [])));
  const boxes = els.filter(({ id, type }) => type === 'shape' && ends.has(id));
  const boxOf = ({ g, x, y, w, h }: DesignElement) =>
    boxes.findLast((box) => {
      const [across, down] = [x + w / 2 - box.x, y + h / 2 - box.y];
      return box.g === g && w < box.w + 1 && across >= 0 && across <= box.w && down >= 0 && down <= box.h;
    });
  return new Map(
    els.flatMap((element) => {
      const box = element.type === 'text' || element.type === 'icon' ? boxOf(element) : undefined;
      return box ? [[element, box] as const] : [];
    }),
  );
}

/** The new position, size and angle of an element. */
export interface ElementPlacement {
  readonly id: string;
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
  readonly angle: number;
  /** The factor by which the element has grown evenly; 1 for what was only moved, or stretched one way. */
  readonly scale: number;
}

/** What is done to the elements of the page as layers: where they lie, and what lies over what. A locked one stays where it is. */
export const layerChanges = {
  /** What has grown evenly takes its letters, lines, corners and shadow along. */
  reshape(document: DesignDocument, { things }: { things: readonly ElementPlacement[] }): void {
    const places = new Map(things.map((place) => [place.id, place]));
    const { els = [] } = pageOf(document) ?? {};
    const labels = [...labelsOf(els)].filter(([label, box]) => !label.lock && !places.has(label.id) && places.has(box.id));
    const offsets = labels.map(([label, box]) => ({
      label,
      box,
      x: middleOf(label).x - middleOf(box).x,
      y: middleOf(label).y - middleOf(box).y,
    }));
    for (const element of els) {
      const place = places.get(element.id);
      if (place && !element.lock) putAt(element, place);
    }
    for (const { label, box, x, y } of offsets) {
      label.x = rounded(middleOf(box).x + x - label.w / 2);
      label.y = rounded(middleOf(box).y + y - label.h / 2);
    }
  },

  /** An empty name gives the element that of its kind again. */
  rename(document: DesignDocument, { id, name }: { id: string; name: string }): void {
    for (const element of chosenElements(pageOf(document)?.els ?? [], [id])) {
      element.name = cutText(name.trim(), 60).trimEnd();
      if (!element.name) delete element.name;
    }
  },

  flag(document: DesignDocument, { ids, flag, on }: { ids: readonly string[]; flag: 'hidden' | 'locked'; on: boolean }): void {
    const field = flag === 'locked' ? 'lock' : 'hidden';
    for (const element of chosenElements(pageOf(document)?.els ?? [], ids)) {
      if (on) element[field] = true;
      else delete element[field];
    }
  },

  /** Into the group `parent`, or out of all: in front of `ref` with `after`, else behind it; without one, in front of all there. */
  move(
    document: DesignDocument,
    { ids, parent, ref, after = false }: { ids: readonly string[]; parent?: string; ref?: string; after?: boolean },
  ): void {
    const page = pageOf(document);
    if (!page) return;
    const moving = new Set(chosenElements(page.els, ids).filter(({ lock }) => !lock));
    const beside = ref === undefined ? [] : chosenElements(page.els, [ref]);
    if (moving.size === 0 || beside.some((element) => moving.has(element))) return;
    const group = groupOf(parent);
    for (const element of moving) {
      if (group !== undefined) element.g = group;
      else if (element.g && !ids.includes(groupId(element.g))) delete element.g;
    }
    const inGroup = parent === undefined ? [] : chosenElements(page.els, [parent]).filter((element) => !moving.has(element));
    if (beside.length > 0) putBeside(page, moving, beside, after);
    else putBeside(page, moving, inGroup, true);
    dissolveSingles(page.els);
  },

  /** Among the elements of their group, or of the page. One step passes one neighbour. */
  order(document: DesignDocument, { ids, how }: { ids: readonly string[]; how: 'front' | 'back' | 'forward' | 'backward' }): void {
    const page = pageOf(document);
    const moving = new Set(chosenElements(page?.els ?? [], ids).filter(({ lock }) => !lock));
    const [first] = moving;
    if (!page || !first) return;
    const isInside = first.g !== undefined && !ids.includes(groupId(first.g)) && [...moving].every(({ g }) => g === first.g);
    const others = page.els.filter((element) => !moving.has(element) && (!isInside || element.g === first.g));
    const placeOf = (element: DesignElement) => page.els.indexOf(element);
    const [lowest, topmost] = [placeOf(first), placeOf([...moving].at(-1) as DesignElement)];
    const next = {
      front: others.at(-1),
      back: others[0],
      forward: others.find((element) => placeOf(element) > topmost) ?? others.at(-1),
      backward: others.findLast((element) => placeOf(element) < lowest) ?? others[0],
    }[how];
    if (!next) return;
    const row = isInside || next.g === undefined ? [next] : others.filter(({ g }) => g === next.g);
    putBeside(page, moving, row, how === 'front' || how === 'forward');
  },

  /** Groups the elements. They come to lie together, where the topmost one is. */
  group(document: DesignDocument, { ids }: { ids: readonly string[] }): void {
    const page = pageOf(document);
    const members = chosenElements(page?.els ?? [], ids).filter(({ lock }) => !lock);
    if (!page || members.length < 2) return;
    const g = guid();
    for (const element of members) element.g = g;
    const at = page.els.indexOf(members.at(-1) as DesignElement) - members.length + 1;
    page.els = page.els.filter((element) => !members.includes(element)).toSpliced(at, 0, ...members);
    dissolveSingles(page.els);
  },

  ungroup(document: DesignDocument, { ids }: { ids: readonly string[] }): void {
    const { els = [] } = pageOf(document) ?? {};
    for (const element of chosenElements(els, ids)) delete element.g;
    dissolveSingles(els);
  },

  /**
   * Puts elements on the page, with ids of their own and in groups that no others are in, and answers the ids: in front of all, right in
   * front of `above`, or with `bottom` behind all.
   */
  addEls(
    document: DesignDocument,
    { els, above, bottom = false }: { els: readonly unknown[]; above?: string; bottom?: boolean },
  ): readonly string[] {
    const page = pageOf(document);
    const groups = new Set(document.pages.flatMap((each) => each.els.map(({ g }) => g)));
    const added = elementsWithNewIds(els, takenIds(document), (g) => (groups.has(g) ? guid() : g));
    return page ? insert(page, added, above, bottom) : [];
  },

  /**
   * Adds copies and answers their ids. They lie beside what they were made of, or with their middle `at` a place, which is that of the page
   * where they would lie off it, as on a smaller one. In the open group they join it, and else groups stay groups of their own.
   */
  paste(
    document: DesignDocument,
    { copies, group, at }: { copies: unknown; group?: string; at?: { readonly x: number; readonly y: number } },
  ): readonly string[] {
    const page = pageOf(document);
    const { els } = Object(copies);
    if (!page || !Array.isArray(els)) return [];
    const added = elementsWithNewIds(els, takenIds(document));
    const own = new Set<string | undefined>(added.map(({ id }) => id));
    // A copied connector without copies of both its ends would lie over the one that it was made of.
    for (const line of added) if (line.type === 'line' && !(own.has(line.from) && own.has(line.to))) setFree(line, page);
    const beside = Math.round(Math.min(page.w, page.h) * 0.02) || 10;
    const toMiddle = wayTo(added, { x: page.w / 2, y: page.h / 2 });
    const isOffPage = Math.abs(toMiddle.x) > page.w / 2 || Math.abs(toMiddle.y) > page.h / 2;
    const way = at ? wayTo(added, at) : isOffPage ? toMiddle : { x: beside, y: beside };
    const openGroup = groupOf(group);
    for (const element of added) {
      element.x = rounded(element.x + way.x);
      element.y = rounded(element.y + way.y);
      if (openGroup !== undefined) element.g = openGroup;
    }
    return insert(page, added, group);
  },
};

const middleOf = ({ x, y, w, h }: DesignElement) => ({ x: x + w / 2, y: y + h / 2 });

/** Right in front of this element or group, where it is there. */
function insert(page: DesignPage, added: readonly DesignElement[], above?: string, isBehind = false): readonly string[] {
  const [beside] = above === undefined ? [] : chosenElements(page.els, [above]).slice(-1);
  page.els.splice(beside ? page.els.indexOf(beside) + 1 : isBehind ? 0 : page.els.length, 0, ...added);
  dissolveSingles(page.els);
  return added.map(({ id }) => id);
}

/** Detaches a connector from the elements that it joins; it stays where it was last drawn. */
export function setFree(line: ElementOf<'line'>, page: DesignPage): void {
  routeConnector(line, page);
  delete line.from;
  delete line.to;
}

/** Puts the moving elements in front of these, or behind them; without any, on top. */
function putBeside(page: DesignPage, moving: ReadonlySet<DesignElement>, beside: readonly DesignElement[], after: boolean): void {
  const rest = page.els.filter((element) => !moving.has(element));
  const next = after ? beside.at(-1) : beside[0];
  const at = next ? rest.indexOf(next) + (after ? 1 : 0) : rest.length;
  page.els = rest.toSpliced(at, 0, ...moving);
}

function putAt(element: DesignElement, { x, y, width, height, angle, scale }: ElementPlacement): void {
  if (scale !== 1) scaleElement(element, scale);
  element.w = rounded(Math.max(1, width));
  element.h = element.type === 'line' ? lineBand(element) : rounded(Math.max(1, height));
  element.x = rounded(x + (width - element.w) / 2);
  element.y = rounded(y + (height - element.h) / 2);
  if ('radius' in element && element.radius) element.radius = clamp(element.radius, 0, Math.min(element.w, element.h) / 2);
  const rot = rounded(((angle % 360) + 360) % 360, 1) % 360;
  if (rot) element.rot = rot;
  else delete element.rot;
}

/** The offset from the middle of the elements to a place. */
function wayTo(els: readonly DesignElement[], at: { readonly x: number; readonly y: number }): { x: number; y: number } {
  const boxes = els.map(({ x, y, w, h, rot = 0 }) => {
    const turn = (rot * Math.PI) / 180;
    const [cos, sin] = [Math.abs(Math.cos(turn)), Math.abs(Math.sin(turn))];
    return { x: x + w / 2, y: y + h / 2, across: (w * cos + h * sin) / 2, down: (h * cos + w * sin) / 2 };
  });
  const middle = (starts: number[], ends: number[]) => (Math.min(...starts) + Math.max(...ends)) / 2;
  return {
    x:
      at.x -
      middle(
        boxes.map(({ x, across }) => x - across),
        boxes.map(({ x, across }) => x + across),
      ),
    y:
      at.y -
      middle(
        boxes.map(({ y, down }) => y - down),
        boxes.map(({ y, down }) => y + down),
      ),
  };
}
