import type { QZ_Component } from '../QZ_Component.ts';

/** The margin between a component and its selection frame, on each side. */
export const frameMargin = 5;

/** A copy records the place where a paste puts it, so that it does not cover what it was made of. */
export const copyOffset = 10;
const wayPointOffset = 20;

/** A component's element as copies hold it: beside the component, and as large as its frame. Without `keepsGroup` it lies in none. */
export function writeCopied(component: QZ_Component, keepsGroup = true): string {
  const offsets = offsetsOf(component);
  const text = component.e2xml.formXML((name, value) => {
    if (name === 'groupid' && !keepsGroup) return '';
    const offset = offsets.get(name.toLowerCase());
    return offset ? shift(String(value), offset) : value;
  });
  if (!hasOwnWay(component)) return text;
  return text.replace(/(?<=<property name="wayPoints"[^>]*>)[^<]*/, (points) => shiftPoints(points, wayPointOffset));
}

/** Gives a copied element the place and size that it was copied with. `kind` is any component of its kind. */
export function removeOffset(element: Element, kind: QZ_Component): void {
  const offsets = offsetsOf(kind);
  for (const attribute of element.attributes) {
    const offset = offsets.get(attribute.name.toLowerCase());
    if (offset) attribute.value = shift(attribute.value, -offset);
  }
  const points = hasOwnWay(kind) && element.querySelector('property[name="wayPoints"]');
  if (points) points.textContent = shiftPoints(points.textContent, -wayPointOffset);
}

const ofPlace = new Map(['x', 'y', 'startx', 'starty', 'endx', 'endy'].map((name) => [name, copyOffset]));
const ofPlaceAndSize = new Map([...ofPlace, ['w', 2 * frameMargin], ['h', 2 * frameMargin]]);

const offsetsOf = ({ AUTO_SIZE }: QZ_Component) => (AUTO_SIZE ? ofPlace : ofPlaceAndSize);

const hasOwnWay = ({ LINE_PATH, CONNECTOR }: QZ_Component) => LINE_PATH && !CONNECTOR;

const shiftPoints = (json: string, by: number) =>
  json.replace(/((?:"|&quot;)[xy](?:"|&quot;)\s*:\s*(?:"|&quot;)?)(-?\d[\d.e+-]*)/g, (_all, key, number) => key + shift(number, by));

/** Adds in decimal digits: in binary, 0.1 + 10 - 10 is not 0.1, and co-editors would hold different numbers. */
function shift(text: string, by: number): string {
  if (/^-?\d{1,15}$/.test(text)) return String(Number(text) + by);
  const [, whole, fraction = '', exponent = '0'] = /^(-?\d+)(?:\.(\d+))?(?:e([+-]?\d{1,3}))?$/.exec(text) ?? [];
  if (whole === undefined) return text;
  const scale = fraction.length - Number(exponent);
  const places = Math.max(scale, 0);
  const sum = BigInt(whole + fraction) * 10n ** BigInt(places - scale) + BigInt(by) * 10n ** BigInt(places);
  const digits = String(sum < 0 ? -sum : sum).padStart(places + 1, '0');
  const decimal = `${sum < 0 ? '-' : ''}${digits.slice(0, digits.length - places)}${places ? `.${digits.slice(-places)}` : ''}`;
  return by < 0 ? String(Number(decimal)) : decimal;
}
