/*
 * Turns the colours, fonts and pictures found on a page into text, either as Markdown or in a file
 * format chosen by its key in a table of writers. The writers share two lists of name and value
 * pairs, so a colour has the same name in CSS, JSON and Tailwind. The pairs hold font names
 * unescaped, and each writer escapes them for its own language. Groups of lines are joined at the
 * end, and a group without entries leaves no heading behind.
 */
import { getCSSFontFamily, isKnownFont } from '#common/fonts/local-fonts.ts';
import type { StyleGuideData, UsedPicture } from './analysis.ts';

/** The name of the file and its text, by format. */
export const exportFormats = {
  css: { label: 'CSS variables', file: 'style-guide.css', write: exportAsCSS },
  json: { label: 'Design tokens (JSON)', file: 'style-guide.json', write: exportAsJSON },
  tailwind: { label: 'Tailwind CSS', file: 'tailwind.config.js', write: exportAsTailwind },
};

/**
 * A map rather than a plain object, so that a font called "constructor" does not find an inherited
 * member.
 */
const systemFonts = new Map(
  Object.entries({ 'ui-sans-serif': 'System UI Sans', 'ui-serif': 'System UI Serif', 'ui-monospace': 'System UI Mono' }),
);

/** The style guide as Markdown, as a prompt for a coding tool has it. */
export function asMarkdown({ colors, fonts, icons }: StyleGuideData): string {
  // The closing empty string becomes the blank line before the next heading. Without lines the
  // heading goes too.
  const section = (heading: string, lines: readonly string[]) =>
    lines.length > 0 ? [`### ${heading}`, ...lines.map((line) => `- ${line}`), ''] : [];
  return [
    ...section(
      'Colors',
      colors.slice(0, 20).map(({ hex, count }) => `\`${hex}\` (used ${count} times)`),
    ),
    ...section(
      'Fonts',
      fonts.map(({ fontType, count }) => `${getFontDisplayName(fontType)} (used ${count} times)`),
    ),
    ...section(
      'Icons',
      icons.slice(0, 10).flatMap(({ url }) => url || []),
    ),
  ].join('\n');
}

/**
 * Falls back step by step: the CSS family of a font that is in use or known, then a system name,
 * then words made from the identifier. So "openSans" is split at its capital and "my-font" becomes
 * "My font".
 */
export function getFontDisplayName(fontType: string): string {
  if (!fontType) return 'Unknown Font';
  const family = getCSSFontFamily(fontType);
  const isInUse = qz_main.fontController?.used.some((font) => font.fontType === fontType);
  if (isInUse || isKnownFont({ fontType: family })) return family;
  const words = fontType.replace(/([a-z])([A-Z])/g, '$1 $2').replaceAll('-', ' ');
  return systemFonts.get(fontType) ?? words.charAt(0).toUpperCase() + words.slice(1);
}

/**
 * Expects "#RRGGBB": with three digits the blue part would be NaN, and the name "dark" whatever
 * the colour. The limits belong to the darker side: #C8C8C8 has a luma of exactly 200 and is
 * "mid".
 */
export function generateColorName(hex: string, index: number): string {
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((at) => Number.parseInt(hex.slice(at, at + 2), 16));
  // In whole numbers, so that a grey at a limit does not slip over it.
  const luma = (2126 * red + 7152 * green + 722 * blue) / 10_000;
  return `${luma > 200 ? 'light' : luma > 100 ? 'mid' : 'dark'}-${index + 1}`;
}

function exportAsCSS(data: StyleGuideData): string {
  const colors = colorTokens(data).map(([name, hex]) => `  --color-${name}: ${hex};`);
  // The name of the property is escaped as an identifier and the family as a string, since
  // different characters end each of them.
  const fonts = fontTokens(data).map(([name, family]) => `  --${CSS.escape(`font-${name}`)}: "${inCSS(family)}", sans-serif;`);
  return asLines(
    ['/* Style Guide - CSS Variables */', '/* Generated from Quazel Lattico */', '', ':root {'],
    colors.length > 0 ? ['  /* Colors */', ...colors, ''] : [],
    fonts.length > 0 ? ['  /* Fonts */', ...fonts] : [],
    ['}'],
  );
}

function exportAsJSON(data: StyleGuideData): string {
  const tokens = (all: Token[], type: string) => Object.fromEntries(all.map(([name, value]) => [name, { value, type }]));
  const pictures = (all: readonly UsedPicture[]) => all.map(({ imageID, url }) => ({ id: imageID, url }));
  const brand = {
    colors: tokens(colorTokens(data), 'color'),
    fonts: tokens(fontTokens(data), 'fontFamily'),
    images: pictures(data.images),
    icons: pictures(data.icons),
  };
  // The names and values go in as they are, because JSON.stringify does the quoting.
  return JSON.stringify({ $schema: 'https://design-tokens.github.io/community-group/format/', brand }, null, 2);
}

function exportAsTailwind(data: StyleGuideData): string {
  const colors = colorTokens(data).map(([name, hex]) => `          '${name}': '${hex}'`);
  const fonts = fontTokens(data).map(([name, family]) => `        '${inScript(name)}': ['${inScript(family)}', 'sans-serif']`);
  return asLines(
    [
      '// Style Guide - Tailwind CSS Configuration',
      '// Generated from Quazel Lattico',
      '',
      'module.exports = {',
      '  theme: {',
      '    extend: {',
    ],
    colors.length > 0 ? ['      colors: {', '        brand: {', colors.join(',\n'), '        }', '      },'] : [],
    fonts.length > 0 ? ['      fontFamily: {', fonts.join(',\n'), '      }'] : [],
    ['    }', '  }', '}'],
  );
}

type Token = [name: string, value: string];

/**
 * The number is the place in the whole list, not within a shade: white and then black give
 * "light-1" and "dark-2".
 */
const colorTokens = ({ colors }: StyleGuideData) => colors.map(({ hex }, index): Token => [generateColorName(hex, index), hex]);

const fontTokens = ({ fonts }: StyleGuideData) =>
  fonts.map(({ fontType }): Token => [fontType.toLowerCase().replace(/\s+/g, '-'), getCSSFontFamily(fontType)]);

const asLines = (...groups: string[][]) => `${groups.flat().join('\n')}\n`;

// The name of a font is the name of a file that somebody has uploaded: it stays inside its quotes.
const inCSS = (text: string) => text.replace(/["\\<\n\r\f]/g, (character) => `\\${character.charCodeAt(0).toString(16)} `);
/**
 * JSON.stringify handles backslashes and line breaks, and its outer quotes are cut off. Single
 * quotes must come afterwards, or their backslashes would be doubled.
 */
const inScript = (text: string) => JSON.stringify(text).slice(1, -1).replaceAll("'", "\\'");
