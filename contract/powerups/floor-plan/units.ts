/** What lengths are told in. */
export const UNITS = { m: 'Meters', cm: 'Centimeters', ft: 'Feet' } as const;
export type Unit = keyof typeof UNITS;

export const unitOf = (name: string): Unit => (Object.hasOwn(UNITS, name) ? (name as Unit) : 'm');

/** What half a metre is, which plans count in. */
const half: Readonly<Record<Unit, number>> = { m: 0.5, cm: 50, ft: 1 / 0.6096 };

/** A length of the plan as a number to write. */
export const inUnit = (length: number, unit: Unit): number => round(length * half[unit], unit === 'cm' ? 0 : 2);
export const fromUnit = (value: number, unit: Unit): number => value / half[unit];

/** "4.5 m", "450 cm" or "14′ 9″". */
export const fmtLen = (length: number, unit: Unit): string => (unit === 'ft' ? feet(length) : `${inUnit(length, unit)} ${unit}`);

/** The unit stands once, where it is no mark at each number. */
export const fmtDims = (width: number, height: number, unit: Unit): string =>
  `${unit === 'ft' ? feet(width) : inUnit(width, unit)} × ${fmtLen(height, unit)}`;

export function fmtArea(width: number, height: number, unit: Unit): string {
  const metres = (width * height) / 4;
  return unit === 'ft' ? `${Math.round(metres / 0.3048 ** 2)} ft²` : `${round(metres, 1)} m²`;
}

function feet(length: number): string {
  const inches = Math.round(length * half.ft * 12);
  const [whole, rest] = [Math.floor(inches / 12), inches % 12];
  return rest === 0 ? `${whole}′` : `${whole}′ ${rest}″`;
}

const round = (value: number, places: number) => Math.round(value * 10 ** places) / 10 ** places;
