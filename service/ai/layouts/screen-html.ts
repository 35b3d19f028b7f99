/*
 * Writes a described screen as one HTML page, with a style sheet made from its look and a body
 * made from its menu and sections. htmlOfScreen joins the two halves, which stylesOf and
 * contentOfScreen also give separately. Each row of a section goes item by item through draw,
 * which picks the markup for the widget and passes tables, cards and charts on to their own
 * functions. The markup and the styles meet only in class names, data attributes and CSS
 * variables, so a name changed on one side has to change on the other. Texts are encoded where
 * they enter the markup.
 */
import type { ScreenAnswer, ScreenWidget } from '#contract/ai/screen.ts';
import { htmlEncode } from '#contract/markup.ts';
import { parseNumber } from '#contract/numbers.ts';
import { contrast, inkOn } from '#contract/powerups/design.ts';
import type { ScreenLook } from './screen-look.ts';

type Item = ScreenAnswer['sections'][number]['rows'][number][number];

/** The page of a described screen. The window measures it and makes components of it. */
export function htmlOfScreen(screen: ScreenAnswer, look: Partial<ScreenLook> = {}): string {
  const { title, device } = screen;
  const height = look.height ? ` style="min-height: ${look.height}px"` : '';
  // The class made from the device switches the mobile and desktop rules of the styles. A given
  // height is written inline, so it wins over the min-height that is-whole sets.
  return `<!doctype html><meta charset="utf-8"><title>${htmlEncode(title)}</title><style>${stylesOf(look)}</style><body class="is-${device} ${look.isWhole ? 'is-whole' : ''}"${height}>${contentOfScreen(screen, look)}</body>`;
}

/** The styles of all screens that have this look. */
export function stylesOf({ accent = '#00795a', ground = '#f6f8f7', headingFont, bodyFont }: Partial<ScreenLook>): string {
  const fonts = `${bodyFont ? `body { font-family: "${nameOnly(bodyFont)}"; } ` : ''}${headingFont ? `h1, h2, nav b { font-family: "${nameOnly(headingFont)}"; }` : ''}`;
  // The fonts have to come last: their selectors weigh no more than the body rule in the styles,
  // which sets a font family too, so the later one wins.
  return `${screenColors(accent, ground)}${styles}${fonts}`;
}

/** All colours of screens with these two. On a dark ground the words are light. */
export function screenColors(accent: string, ground: string): string {
  // The ground counts as dark when the ink that suits it is white. The same answer picks the set
  // of greys and the color-scheme, by which browsers draw their own controls.
  const isDark = inkOn(ground) === '#ffffff';
  const { ink, quiet, sheet, line, edge } = isDark ? onDark : onLight;
  // What is only written in the accent has to be read on the ground.
  const link = contrast(accent, ground) < 3 ? ink : accent;
  // The keys become the names of the CSS variables, as in --on-accent, so the styles lose a colour
  // when one is renamed here alone.
  const colors = { accent, 'on-accent': inkOn(accent), link, ground, ink, quiet, sheet, line, edge };
  const written = Object.entries(colors).map(([name, color]) => `--${name}: ${color};`);
  return `:root { color-scheme: ${isDark ? 'dark' : 'light'}; ${written.join(' ')} }`;
}

const onLight = { ink: '#1f2925', quiet: '#54605a', sheet: '#fff', line: '#dde2e0', edge: '#b8c1bd' };
/**
 * The last two digits are the opacity: 14 is about 8% white, 2e 18% and 5c 36%. Sheets and lines
 * so lighten whatever dark ground lies beneath instead of having a fixed grey.
 */
const onDark = { ink: '#f3f6f5', quiet: '#b9c4bf', sheet: '#ffffff14', line: '#ffffff2e', edge: '#ffffff5c' };

/** What stands on a screen: its menu and its sections. */
export function contentOfScreen(
  { title, menu, sections }: ScreenAnswer,
  { brand = title }: Pick<Partial<ScreenLook>, 'brand'> = {},
): string {
  // A title that is not in the menu gives -1, which becomes 0, so the first entry is then marked
  // as the current one.
  const here = Math.max(0, menu.indexOf(title));
  const links = menu.map((text, index) => `<a${index === here ? ' class="is-here"' : ''}>${htmlEncode(text)}</a>`).join('');
  const bar = menu.length > 0 ? `<nav><b>${htmlEncode(brand)}</b>${links}</nav>` : '';
  // One wide widget is enough to make its whole row wide; the styles then stretch the row, and
  // stack it on mobile.
  const rows = (section: ScreenAnswer['sections'][number]) =>
    section.rows
      .map((row) => `<div class="row ${row.some(({ widget }) => isWide(widget)) ? 'is-wide' : ''}">${row.map(draw).join('')}</div>`)
      .join('');
  const body = sections.map((section) => `<section>${rows(section)}</section>`).join('');
  return `${bar}<main>${body}</main>`;
}

/**
 * Keeps letters of any script, digits, spaces, underscores and hyphens. The name stands in quotes
 * within a style element, and a quote or an angle bracket left in it could end either of them.
 */
const nameOnly = (family: string) => family.replaceAll(/[^\p{L}\d _-]/gu, '');

const isWide = (widget: ScreenWidget) => ['table', 'list', 'cards', 'chart', 'line chart', 'pie chart', 'picture'].includes(widget);

/**
 * Draws one item by looking up its widget in a table of functions, of which only the chosen one
 * runs. The Record type asks for an entry for each ScreenWidget, so a new widget without a drawing
 * does not compile. Fields, choices and titled cards share the small helpers at the top.
 */
function draw({ widget, text, items }: Item): string {
  const words = htmlEncode(text);
  const field = (control: string) => `<div class="field"><p class="label">${words}</p>${control}</div>`;
  // The usual choices are used only when the item brings none. They are encoded before drawChoice
  // gets them, so a drawing puts them in as they are; encoding again would show the entities as
  // text.
  const choices = (usual: readonly string[], drawChoice: (item: string, index: number) => string) =>
    (items.length > 0 ? items : usual).map(htmlEncode).map(drawChoice).join('');
  // Without words there is no h2 at all, so an untitled card has no empty heading with a margin.
  const titled = (content: string) => `<div class="card">${words && `<h2>${words}</h2>`}${content}</div>`;
  const drawings: Record<ScreenWidget, () => string> = {
    title: () => `<h1>${words}</h1>`,
    text: () => `<p>${words}</p>`,
    link: () => `<p class="link">${words}</p>`,
    'text field': () => field('<input type="text">'),
    'text area': () => field('<textarea></textarea>'),
    dropdown: () => field(`<select>${choices(['Choose'], (item) => `<option>${item}</option>`)}</select>`),
    date: () => field('<input type="date">'),
    number: () => field('<input type="number" value="1">'),
    checkbox: () => `<label><input type="checkbox" checked>${words}</label>`,
    switch: () => `<label><input type="checkbox" checked>${words}</label>`,
    'radio buttons': () =>
      field(choices(['Yes', 'No'], (item, index) => `<label><input type="radio"${index ? '' : ' checked'}>${item}</label>`)),
    slider: () => field('<input type="range">'),
    button: () => `<button>${words}</button>`,
    'second button': () => `<button class="is-second">${words}</button>`,
    search: () => `<input type="search" placeholder="${words || 'Search'}">`,
    // The pattern is tried on the raw text, in any case and anywhere in it: "Company logo" gives a
    // square of 72 pixels, "Harbour at night" a picture as wide as its room.
    picture: () => `<img alt="${words}" class="${/logo|avatar|photo of/i.test(text) ? 'is-small' : ''}">`,
    table: () => titled(tableOf(items)),
    list: () => titled(items.map((item) => `<p class="line">${htmlEncode(item)}</p>`).join('')),
    // Cards have no shared frame or title, so the item's own text is not drawn here.
    cards: () => `<div class="cards">${items.map((item) => cardOf(item)).join('')}</div>`,
    chart: () => titled(chartOf('bar', text, items)),
    'line chart': () => titled(chartOf('line', text, items)),
    'pie chart': () => titled(chartOf('pie', text, items)),
    icon: () => `<i data-icon="${words}"></i>`,
  };
  return drawings[widget]();
}

/**
 * Makes a table of items whose cells are parted by "|", the first item being the header: "Name |
 * Price" gives two th cells with the spaces around them trimmed. Rows are not evened out, so an
 * item with fewer parts has fewer cells.
 */
function tableOf(items: readonly string[]): string {
  const row = (item: string, cell: 'th' | 'td') =>
    `<tr>${item
      .split('|')
      .map((text) => `<${cell}>${htmlEncode(text.trim())}</${cell}>`)
      .join('')}</tr>`;
  return `<table>${items.map((item, index) => row(item, index === 0 ? 'th' : 'td')).join('')}</table>`;
}

function cardOf(item: string): string {
  // The captured group makes split return what follows the first colon as the second entry, later
  // colons included: "Open: 12:30" gives "Open" and "12:30". Without a colon, or with nothing
  // after it, there is only a label.
  const [label = '', value] = item.split(/:\s*(.*)/s);
  return `<div class="card"><p class="label">${htmlEncode(label)}</p>${value ? `<p class="value">${htmlEncode(value)}</p>` : ''}</div>`;
}

/**
 * Reads a label and a number from each item and leaves them as JSON on an empty div, together with
 * the type of chart.
 */
function chartOf(type: string, title: string, items: readonly string[]): string {
  const values = items.flatMap((item) => {
    // The number is the last one in the item, as only other characters than digits may follow it:
    // "Q1: 1,200 €" gives the label "Q1" and the number "1,200". The cut to 200 characters limits
    // how much the pattern has to try on a long text.
    const [, label = '', number = ''] = /^(.*?)[\s:]*(-?[\d.,'’]*\d)\D*$/.exec(item.slice(0, 200)) ?? [];
    const value = parseNumber(number);
    // An item without a readable number is dropped whole, so labels and values stay in step. The
    // test is for undefined, which keeps a value of 0.
    return value === undefined ? [] : [{ label, value }];
  });
  const data = { labels: values.map(({ label }) => label), datasets: [{ label: title, data: values.map(({ value }) => value) }] };
  // JSON is full of double quotes, which would end the attribute if they were not encoded.
  return `<div class="chart" data-chart="${type}" data-values="${htmlEncode(JSON.stringify(data))}"></div>`;
}

/**
 * These rules are the same for every look and take their colours from the variables of
 * screenColors. A whole screen is at least 800 high, 1180 at widths above 600 and up to 1000, and
 * 844 on mobile at any width, since that selector has two classes and outweighs the media rule. On
 * desktop a section with fields and no wide row becomes a panel of 560.
 */
const styles = `
* { box-sizing: border-box; margin: 0; }
body { font: 15px/1.4 "Source Sans Pro", sans-serif; color: var(--ink); background: var(--ground); }
.is-whole { min-height: 800px; } .is-whole.is-mobile { min-height: 844px; }
@media (600px < width <= 1000px) { .is-whole { min-height: 1180px; } }
nav { display: flex; align-items: center; gap: 24px; height: 60px; padding: 0 32px; background: var(--sheet); border-bottom: 1px solid var(--line); }
nav b { margin-right: 24px; font-size: 18px; }
.is-here { color: var(--link); font-weight: 700; }
.is-mobile nav { flex-wrap: wrap; gap: 0 16px; height: auto; min-height: 60px; padding: 8px 20px; } .is-mobile nav a { font-size: 13px; } .is-mobile nav b { display: none; }
main { display: grid; gap: 24px; padding: 32px; }
.is-mobile main { padding: 24px 20px; }
section { display: grid; gap: 16px; }
.is-desktop section:has(.field):not(:has(.is-wide)) { width: 560px; padding: 28px; background: var(--sheet); border: 1px solid var(--line); border-radius: 10px; }
.row { display: flex; flex-wrap: wrap; gap: 16px; align-items: center; justify-content: space-between; }
.row:has(> .field) { align-items: end; } .row.is-wide { align-items: stretch; } .row > .field, .row > .card, .row > .cards, .row > [type=search] { flex: 1; min-width: 0; } .row > .field { flex-basis: 150px; }
.row:is(.is-wide, :has(> .field)) > h1 { flex: 1 0 100%; } .is-mobile .row.is-wide { flex-flow: column; } .is-mobile .row.is-wide > :is(h1, img) { flex: none; }
.is-mobile .row > button:only-child { width: 100%; }
h1 { font-size: 26px; line-height: 1.25; } h2 { margin-bottom: 12px; font-size: 16px; }
.label { margin-bottom: 6px; color: var(--quiet); font-size: 14px; } .link { color: var(--link); } .value { font-size: 26px; font-weight: 700; }
.field label { margin-right: 20px; } label { white-space: nowrap; } label input { margin-right: 8px; }
input:is([type=text], [type=search], [type=date], [type=number]), select, textarea { width: 100%; height: 40px; padding: 0 12px; font: inherit; color: var(--ink); background: var(--sheet); border: 1px solid var(--edge); border-radius: 6px; }
textarea { height: 96px; } [type=range] { width: 100%; height: 24px; }
button { height: 40px; padding: 0 20px; font: inherit; font-weight: 700; color: var(--on-accent); background: var(--accent); border: 0; border-radius: 6px; white-space: nowrap; }
.is-second { color: var(--ink); background: var(--line); }
img { flex: 1; width: 100%; height: 200px; } img.is-small { flex: none; width: 72px; height: 72px; }
.card { padding: 20px; background: var(--sheet); border: 1px solid var(--line); border-radius: 10px; }
.cards { display: flex; gap: 16px; } .cards > .card { flex: 1; } .is-mobile .cards { flex-direction: column; }
table { width: 100%; border-collapse: collapse; } th, td { padding: 8px 0; text-align: left; border-bottom: 1px solid var(--line); } th { color: var(--quiet); }
.line { padding: 10px 0; border-bottom: 1px solid var(--line); } .chart { width: 100%; height: 240px; } [data-icon] { display: block; width: 24px; height: 24px; }`;
