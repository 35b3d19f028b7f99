import type { Box } from '#common/utils/geometry.ts';
import { displayTitleOf, kindTitleOf } from '../../components/base/layers.ts';
import { areaOf, isFrame } from '../../components/sections/holding.ts';
import { uprightBox } from '../../model/box-around.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';
import { cut, textOf } from './lines.ts';

/** A page as agents see it. */
export interface Scan {
  /** The components that show, bottom first. */
  readonly comps: readonly QZ_Component[];
  /** The innermost section around a component. */
  parentOf(component: QZ_Component): QZ_Component | undefined;
}

export function boardScan({ childComponents }: QZ_Page): Scan {
  const comps = childComponents.data.filter((component) => component.cid && component.isShown);
  const sections = comps.filter(isFrame).map((section) => ({ section, box: uprightBox(section) }));
  const parents = new Map<QZ_Component, QZ_Component | undefined>();
  const parentOf = (component: QZ_Component) => {
    if (!parents.has(component)) parents.set(component, innermost(component, sections));
    return parents.get(component);
  };
  return { comps, parentOf };
}

/** The sections around a component, the innermost first. */
export function ancestorsOf(component: QZ_Component, { parentOf }: Scan): QZ_Component[] {
  const around: QZ_Component[] = [];
  for (let next = parentOf(component); next && !around.includes(next); next = parentOf(next)) around.push(next);
  return around;
}

function innermost(component: QZ_Component, sections: readonly { readonly section: QZ_Component; readonly box: Box }[]) {
  const own = uprightBox(component);
  let found: (typeof sections)[number] | undefined;
  for (const candidate of sections) {
    const { section, box } = candidate;
    if (section === component || !contains(box, own)) continue;
    // Sections lie in larger ones that put things in order, or two alike would lie in each other.
    if (isFrame(component) && (areaOf(box) <= areaOf(own) || isDesign(section))) continue;
    if (!found || areaOf(box) < areaOf(found.box)) found = candidate;
  }
  return found?.section;
}

const contains = (outer: Box, inner: Box) =>
  inner.x >= outer.x &&
  inner.y >= outer.y &&
  inner.x + inner.width <= outer.x + outer.width &&
  inner.y + inner.height <= outer.y + outer.height;

/** A frame for a screen or a poster: what lies in it is one picture. */
export const isDesign = (section: QZ_Component): boolean => Boolean(Reflect.get(section, 'designWidth'));

/** A test for components of the kind that an agent names; undefined where it names none. */
export function makeTypeMatch(componentType: unknown): ((component: QZ_Component) => boolean) | undefined {
  const wanted = normalised(componentType);
  if (!wanted) return undefined;
  const tokens = String(componentType)
    .split(/[^\p{L}\p{N}]+/u)
    .filter((word) => word.length >= 3)
    .map(normalised);
  return (component) => {
    const { NAME, AILABEL, LABEL, designType } = component as QZ_Component & Partial<Record<'AILABEL' | 'LABEL' | 'designType', unknown>>;
    const names = [NAME, LABEL ?? kindTitleOf(component), AILABEL, designType].filter((name) => typeof name === 'string').map(normalised);
    return names.some(
      (name) =>
        name && (name.includes(wanted) || (name.length >= 3 && wanted.includes(name)) || tokens.some((token) => name.includes(token))),
    );
  };
}

export const normalised = (text: unknown): string =>
  String(text ?? '')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]/gu, '');

/** A component as it is told to agents and shown on cards. */
export const recordOf = (component: QZ_Component, { parentOf }: Scan) => {
  const { x, y, width, height } = uprightBox(component);
  const title = displayTitleOf(component);
  const section = parentOf(component);
  return {
    cid: component.cid,
    type: component.NAME,
    label: kindTitleOf(component),
    ...(title && { title }),
    x: Math.round(x),
    y: Math.round(y),
    width: Math.round(width),
    height: Math.round(height),
    ...(section && { section: section.cid }),
  };
};

/** The name of a component in a sentence: its title, or its first words, or its kind. */
export const nameIn = (component: QZ_Component): string =>
  cut((displayTitleOf(component) || (textOf(component).split('\n')[0] ?? '')).replace(/\s+/g, ' ').trim(), 80) || kindTitleOf(component);
