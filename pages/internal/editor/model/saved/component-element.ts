import { builtInFontId } from '#common/fonts/local-fonts.ts';
import { writeProperty } from '#contract/saved-property.ts';
import type { QZ_Component } from '../QZ_Component.ts';
import { heldSize, isSame, toFormOf } from '../values.ts';
import { outerText, writeAttributes } from './markup.ts';
import { readProperty } from './property-element.ts';

/** The parts of a stored component that the model does not understand. They are written back as they came. */
export interface Unread {
  attributes: string;
  /** Elements among the properties, and beside `settings`. */
  settings: string;
  elements: string;
  /** Properties of which something was not understood. Each stays until its property gets another value than it had when the element was read. */
  properties: Map<string, { text: string; value: unknown }>;
}

const ids = ['eid', 'cid', 'lid'] as const;
/** Properties and the attributes that hold them, in lower case. */
const belonging = new Map(['GROUPID', 'symbol', 'symbolcid'].map((name) => [name, name.toLowerCase()]));
const understood = new Set<string>([
  ...ids,
  ...belonging.values(),
  'type',
  'xmlns',
  'locked',
  'x',
  'y',
  'w',
  'h',
  'angle',
  'diffx',
  'diffy',
]);
const understoodOfLines = new Set(['startx', 'starty', 'endx', 'endy']);
/** What says where a component is: stored as attributes, not among the properties. */
export const placing: ReadonlySet<string> = new Set(['ecoordinates', 'esize', 'eangle', 'transformLock', ...belonging.keys()]);

/** Properties that are stored only where they say something. */
const onlyWhereSet: ReadonlySet<string> = new Set(['keepsLeft', 'lacksRoom']);

/** Reads a component from its element, and returns what the model does not understand. */
export function readComponent(element: Element, component: QZ_Component): Unread | null {
  const unread: Unread = { attributes: '', settings: '', elements: '', properties: new Map() };
  const { properties } = component.e2xml.settings;
  const { TRANSFORM, ecoordinates, esize, eangle } = component;
  const stored = new Map<string, string>();
  // `attributes` and `children` would have the browser make an object for each attribute and each list.
  for (const name of element.getAttributeNames()) {
    // Texts that were once parsed as HTML have their names in lower case.
    const key = name.toLowerCase();
    const value = element.getAttribute(name) ?? '';
    stored.set(key, value);
    if (!understood.has(key) && !(TRANSFORM && understoodOfLines.has(key))) unread.attributes += writeAttributes({ [name]: value });
  }
  for (const id of ids) component[id] = stored.get(id) ?? component[id];
  for (const [name, key] of belonging) if (stored.has(key)) properties[name] = stored.get(key);
  const place: Record<string, number> = { ...ecoordinates };
  for (const name in place) place[name] = toNumber(stored.get(name.toLowerCase()), place[name] as number);
  properties.ecoordinates = place;
  const size = { width: toNumber(stored.get('w'), esize.width), height: toNumber(stored.get('h'), esize.height) };
  properties.esize = heldSize(size, component);
  properties.eangle = toNumber(stored.get('angle'), eangle);
  if (stored.get('locked') === 'true') properties.transformLock = true;

  for (let child = element.firstElementChild; child; child = child.nextElementSibling) {
    if (child.localName !== 'settings') unread.elements += outerText(child);
    else for (let each = child.firstElementChild; each; each = each.nextElementSibling) readSetting(each, component, unread);
  }
  takeExactWeight(properties);
  // Earlier versions of this editor stored the name of a built-in font.
  if (typeof properties.fontType === 'string' && !properties.isGoogleFontUsed) properties.fontType = builtInFontId(properties.fontType);
  return unread.attributes || unread.settings || unread.elements || unread.properties.size > 0 ? unread : null;
}

export type ChangeAttribute = (name: string, value: unknown) => unknown;

export function writeComponent(component: QZ_Component, unread: Unread | null, change?: ChangeAttribute): string {
  const { NAME, eid, cid, x, y, angle, transformLock, GROUPID, lid, symbol, symbolcid } = component;
  // What a window looks at, such as another page of a design, may have another size there.
  const { width, height } = component.TRANSFORM ? component : component.esize;
  const properties: Record<string, unknown> = { ...component.e2xml.settings.properties, ...component.derived?.() };
  const attributes: Record<string, unknown> = {
    type: NAME,
    eid,
    cid,
    x,
    y,
    w: width,
    h: height,
    ...(component.TRANSFORM && (properties.ecoordinates as object)),
    angle,
    locked: transformLock,
    groupid: GROUPID,
    ...(lid && { lid }),
    ...(symbol && { symbol }),
    ...(symbolcid && { symbolcid }),
  };
  let others = unread?.attributes ?? '';
  if (change) {
    for (const name in attributes) attributes[name] = change(name, attributes[name]);
    others = others.replace(/ ([\w:-]+)="([^"]*)"/g, (_all, name, value) => ` ${name}="${change(name, value)}"`);
  }
  const exact = 'textDecoration' in component.defaults && isExact(properties.fontWeight) ? properties.fontWeight : '';
  // A list of these texts for each of tens of thousands of components would be most of what the browser has to clear away.
  let settings = '';
  for (const name in properties) {
    const { [name]: value } = properties;
    const broken = unread?.properties.get(name);
    if (broken?.value === value) settings += broken?.text ?? '';
    else if (value !== undefined && !placing.has(name) && (value || !onlyWhereSet.has(name)) && !component.leavesOut?.(name))
      settings += writeQuickly(component.defaults, name, name === 'fontWeight' && exact ? nearestWeight(exact) : value);
  }
  settings += (exact ? writeProperty(exactWeight, exact) : '') + (unread?.settings ?? '');
  return `<component${writeAttributes(attributes)}${others}><settings>${settings}</settings>${unread?.elements ?? ''}</component>`;
}

/** A text is stored as normal or bold, which each reader of a file knows. Another weight stands beside that. */
const exactWeight = 'exactWeight';
const isExact = (weight: unknown): weight is string => typeof weight === 'string' && /^[1-9]00$/.test(weight);
const nearestWeight = (weight: string) => (Number(weight) < 600 ? 'normal' : 'bold');

function takeExactWeight(properties: Record<string, unknown>): void {
  const { [exactWeight]: exact, fontWeight } = properties;
  // A version that knows only the two may have chosen the other one since.
  if (isExact(exact) && nearestWeight(exact) === fontWeight) properties.fontWeight = exact;
  delete properties[exactWeight];
}

function writeQuickly(defaults: object, name: string, value: unknown): string {
  const firstText = Reflect.get(defaults, name) === value && firstTextsOf(defaults).get(name);
  if (firstText) return firstText;
  return typeof value === 'string' && value.length > longText ? writeLong(name, value) : writeProperty(name, value);
}

/** So many letters take milliseconds to be written. */
const longText = 100_000;

/** The last long texts, such as those of tables: a page is written for its revision as well as to be saved, and mostly they have not changed. */
const longTexts: { readonly name: string; readonly value: string; readonly written: string }[] = [];

function writeLong(name: string, value: string): string {
  const known = longTexts.find((each) => each.name === name && each.value === value);
  if (known) return known.written;
  const written = writeProperty(name, value);
  longTexts.unshift({ name, value, written });
  longTexts.splice(3);
  return written;
}

/** The stored texts of a kind's first values, which most properties have. */
export function firstTextsOf(defaults: object): ReadonlyMap<string, string> {
  const known = firstTexts.get(defaults);
  if (known) return known;
  const stored = Object.entries(defaults).filter(([name, value]) => value !== undefined && !placing.has(name));
  const texts = new Map(stored.map(([name, value]) => [name, writeProperty(name, value)]));
  firstTexts.set(defaults, texts);
  return texts;
}

const firstTexts = new WeakMap<object, ReadonlyMap<string, string>>();

function readSetting(setting: Element, component: QZ_Component, unread: Unread): void {
  const { defaults, e2xml } = component;
  const { properties } = e2xml.settings;
  const name = setting.localName === 'property' && setting.getAttribute('name');
  if (!name || name === '__proto__') {
    unread.settings += outerText(setting);
    return;
  }
  const first = Reflect.get(defaults, name);
  const stored = readProperty(setting);
  const value = toFormOf(first, stored);
  // A kind with one border shows the "all sides" entry of a border that was stored by sides.
  const standIn = name.startsWith('border') && Array.isArray(stored) ? toFormOf(first, stored[0]) : undefined;
  const present = value === undefined ? (standIn ?? properties[name]) : value;
  // What was not understood keeps its place among the others.
  properties[name] = isSame(present, first) ? first : name === 'esize' ? heldSize(present, component) : present;
  const isUnderstood = value !== undefined && setting.getAttributeNames().length <= (setting.hasAttribute('escaped') ? 3 : 2);
  if (!isUnderstood) unread.properties.set(name, { text: outerText(setting), value: properties[name] });
}

function toNumber(text: string | undefined, missing: number): number {
  const number = Number.parseFloat(text ?? '');
  return Number.isFinite(number) ? number : missing;
}
