import { plainName } from '#contract/maps.ts';

const names = new Intl.DisplayNames('en', { type: 'region', fallback: 'none' });
const letters = Array.from('ABCDEFGHIJKLMNOPQRSTUVWXYZ');
const further = { usa: 'US', america: 'US', uk: 'GB', england: 'GB', turkey: 'TR', holland: 'NL' };

let codes: ReadonlyMap<string, string> | undefined;

/** Of a code of two letters. */
export const countryName = (code: string): string => names.of(code) ?? code;

/** Of an English name. */
export function countryCode(name: string): string | undefined {
  codes ??= new Map([...letters.flatMap((first) => letters.flatMap((second) => named(first + second))), ...Object.entries(further)]);
  return codes.get(plainName(name));
}

/** Codes that are no longer used have the name of what came after them. */
function named(code: string): [name: string, code: string][] {
  const name = new Intl.Locale(`und-${code}`).region === code && names.of(code);
  return name ? [[plainName(name), code]] : [];
}
