/*
 * Turns the screens of a prototype into HTML in two stages. prototypePage joins them into one page
 * and numbers its elements, which is the form that gets stored and edited. finishedPage takes such
 * a page and puts in what a browser needs: addresses for library pictures, a neutral drawing for
 * images without a source, icons, and last the charts.
 */
import { decodeMarkup, htmlEncode } from '#contract/markup.ts';
import { stylesOf } from '../../ai/layouts/screen-html.ts';
import type { ScreenLook } from '../../ai/layouts/screen-look.ts';
import { inTime } from '../../base/in-time.ts';
import { drawPrototypeChart } from './charts.ts';
import { drawIcons } from './icons.ts';
import { type PrototypeScreen, withAttributes, withNumbers } from './markup.ts';

/**
 * Comes after the styles of the look in one style element, so it wins at equal specificity. An
 * icon that stays empty shows as a tinted square.
 */
const ownStyles = `
.screen { min-height: 100vh; }
.screen nav { flex-wrap: wrap; height: auto; min-height: 60px; padding-block: 12px; }
img { object-fit: cover; border-radius: 8px; } .chart > svg { display: block; }
[data-icon] { color: var(--accent); } [data-icon]:empty { border-radius: 6px; background: color-mix(in srgb, currentcolor 25%, transparent); }`;

/** One page with all screens of a prototype. */
export function prototypePage(title: string, device: string, look: Partial<ScreenLook>, screens: readonly PrototypeScreen[]): string {
  return withNumbers(`<!doctype html>
<html lang="en">
<head>
<title>${htmlEncode(title)}</title>
<style>${stylesOf(look)}${ownStyles}</style>
</head>
<body class="is-${device === 'mobile' ? 'mobile' : 'desktop'}">
${screens.map(screenMarkup).join('\n')}
</body>
</html>
`);
}

export const screenMarkup = ({ id, title, html }: PrototypeScreen): string =>
  `<div class="screen" data-screen="${id}" aria-label="${htmlEncode(title)}">${html}</div>`;

/**
 * The page of a prototype as a browser gets it: with its charts, icons and pictures. `pictureAt` answers the address of one in the library.
 */
export async function finishedPage(page: string, pictureAt: (id: string) => string): Promise<string> {
  const withPictures = page.replaceAll(/\bsrc="qzlib:([\w.-]+)"/g, (_, id: string) => `src="${htmlEncode(pictureAt(id))}"`);
  const filled = inTime(() =>
    withAttributes(withPictures, ({ name, attribs }) => (name === 'img' && !attribs.src ? `src="${noPicture}"` : '')),
  );
  const withIcons = await drawIcons(filled);
  const drawIn = (tag: string, type: string) => {
    // The JSON sits in the attribute with its quotes as entities, so the pattern can stop at the
    // first real quote; decodeMarkup turns them back before drawing.
    const [, values = ''] = /\bdata-values="([^"]*)"/.exec(tag) ?? [];
    return tag + drawPrototypeChart(type, decodeMarkup(values));
  };
  // Matches a chart element with nothing but white space before its closing tag, so one that
  // already holds a drawing is left alone.
  return inTime(() => withIcons.replaceAll(/<div\b[^>]*\bdata-chart="([\w-]*)"[^>]*>(?=\s*<\/div>)/g, drawIn));
}

const noPicture = `data:image/svg+xml,${encodeURIComponent(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 80 60" preserveAspectRatio="xMidYMid slice"><path fill="#dfe5e2" d="M0 0h80v60H0z"/><path fill="#b8c4be" d="M20 44l13-16 9 10 6-6 12 12z"/><circle cx="53" cy="22" r="4" fill="#b8c4be"/></svg>',
)}`;
