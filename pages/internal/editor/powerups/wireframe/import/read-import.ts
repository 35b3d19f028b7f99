/*
 * Turns pasted text into a page with notes, or throws an ImportProblem with words for the user.
 * parse tells three kinds apart: web pages, which the shell measures into paint objects; paint
 * objects that were copied; and JSON that describes a screen. The first two go through
 * readCapture, the last through readScreen, and both end in finish, which checks the nodes, gives
 * them new ids, limits their number and settles the size. Notes are gathered on the way and travel
 * with the page.
 */
import { shell } from '#common/shell.ts';
import { countText } from '#common/utils/amounts.ts';
import { clamp } from '#contract/clamp.ts';
import { cutText } from '#contract/cut-text.ts';
import { PAINT_TAG, type PaintObject } from '#contract/paint-object.ts';
import { isRecord } from '#contract/plain-data.ts';
import { readWireframe, type WireframeNode, type WireframePage } from '#contract/powerups/wireframe.ts';
import { ImportProblem } from '../../base/import-problem.ts';
import { loadPageFonts } from '../captured/fonts.ts';
import { type CapturedPageOptions, fromPaint } from '../captured/from-paint.ts';
import { deviceKey, deviceOr } from '../drawing/devices.ts';
import { lookSpec } from '../drawing/looks/themes.ts';
import { WIDGETS } from '../drawing/registry.ts';
import { num } from '../drawing/values.ts';
import { propsOf } from '../layout/described.ts';
import { flowScreen } from '../layout/flow.ts';
import { withNewIds } from './new-ids.ts';

export interface ImportedScreen {
  /**
   * Device, width and height are optional in a stored page but certain here, because finish fills
   * them in.
   */
  readonly page: WireframePage & { readonly device: string; readonly w: number; readonly h: number };
  /** What was changed or left out. */
  readonly notes: readonly string[];
}

/**
 * The dialog uses the same limit, so both agree on what is too long.
 */
export const mostLetters = 10_000_000;
const mostWidgets = 5000;
const longestTitle = 200;

/** Any piece of a web page; copied components look like one. */
const isPage = /^<(?!\w+copy\b)(!doctype|!--|[a-z][\w-]*[\s/>])/i;

const isWholePage = /^<(?:!doctype|html|head|body)\b/i;
/**
 * Looks for a style element, a link or a style attribute anywhere in the text; one of them is
 * enough to keep plainLook out.
 */
const isStyled = /<(?:style|link)\b|\sstyle\s*=/i;
/** Stands before a piece without a look of its own: browsers put its fields one after the other, like words. */
const plainLook = `<style>body{margin:24px;font:16px/1.5 sans-serif}label{display:block;margin:12px 0}nav a{margin-right:16px}
  button{padding:10px 20px;border:0;border-radius:6px;background:#1f2933;color:#fff;font:inherit}
  input:not([type=checkbox],[type=radio]),select,textarea{display:block;box-sizing:border-box;width:100%;margin:4px 0 12px;padding:10px;font:inherit}
  table{width:100%;border-collapse:collapse}td,th{padding:8px 12px;border:1px solid #ccc;text-align:left}</style>`;

/** Reads a screen as agents and people write it, the stored text of one, or a web page. A piece of a page gets the width of the screen. */
export async function parse(text: string, width?: number): Promise<ImportedScreen> {
  // The patterns for pages are tied to the start of the text, so space before the first tag has to
  // go.
  const written = text.trim();
  if (!written) throw new ImportProblem('Paste a wireframe first, or choose a file.');
  if (written.length > mostLetters) throw new ImportProblem('This text is too long for a wireframe.');
  if (isPage.test(written)) {
    const page = new DOMParser().parseFromString(written, 'text/html');
    const address = page.querySelector('base')?.getAttribute('href');
    const options = { title: page.title, ...(address && { address }) };
    const isWhole = isWholePage.test(written);
    const html = isWhole || isStyled.test(written) ? written : plainLook + written;
    // A whole page is measured without a given width; only a piece takes that of the screen.
    const screen = await readCapture(await capture(html, isWhole ? undefined : width), options);
    const { device, h } = screen.page;
    // A page lower than its device gets the height of the device, a longer one keeps its own.
    return { ...screen, page: { ...screen.page, h: Math.max(h, deviceOr(device).h) } };
  }
  const value = readJSON(written.startsWith(PAINT_TAG) ? written.slice(PAINT_TAG.length) : written);
  // Paint objects may lie under "paint" beside a title, or be the value itself; the default covers
  // the second case.
  const { paint = value, title } = isRecord(value) ? value : {};
  if (Array.isArray(paint) && isRecord(paint[0]) && isRecord(paint[0].container))
    return readCapture(paint as PaintObject[], typeof title === 'string' ? { title } : {});
  // A bare list is taken as the nodes of a screen.
  return readScreen(Array.isArray(value) ? { nodes: value } : value);
}

function readJSON(text: string): unknown {
  // Agents put words around it, or a fence.
  const [start, end] = [text.search(/[[{]/), Math.max(text.lastIndexOf('}'), text.lastIndexOf(']'))];
  // Each try is a function, so that a failing decodeURIComponent is caught in the loop like a
  // failing JSON.parse. Without any bracket the last slice is slice(-1, 0), which is empty and
  // fails as well.
  const tries = [() => text, () => decodeURIComponent(text), () => text.slice(start, end + 1)];
  for (const read of tries) {
    try {
      const value = JSON.parse(read());
      // A plain number or a quoted text is valid JSON but no screen, so the next form is tried.
      if (typeof value === 'object' && value !== null) return value;
    } catch {}
  }
  throw new ImportProblem('This is no wireframe. Paste the JSON of a screen, with its "nodes".');
}

async function capture(html: string, width?: number): Promise<PaintObject[]> {
  // Any failure of the shell ends in the same message.
  const measured = await shell.htmlToPaintObjectsJson(html, width).catch(() => undefined);
  if (!measured) throw new ImportProblem('Web pages can be read in the application only.');
  // A page without an address of its own has its pictures nowhere, not beside ours.
  return JSON.parse(measured.replaceAll(`"${location.origin}/`, '"'));
}

async function readCapture(objects: readonly PaintObject[], options?: CapturedPageOptions): Promise<ImportedScreen> {
  await loadPageFonts(objects);
  const page = fromPaint(objects, options);
  if (page.nodes.length === 0) throw new ImportProblem('This page shows nothing.');
  // These images stay in the page; they are only counted for the note.
  const missing = page.nodes.filter(({ type, props }) => type === 'image' && !props?.src).length;
  const notes =
    missing > 0
      ? [missing === 1 ? 'One picture has no address. Its place is kept.' : `${missing} pictures have no address. Their places are kept.`]
      : [];
  return finish(page, notes);
}

type Written = Readonly<Record<string, unknown>>;

function readScreen(value: unknown): ImportedScreen {
  const outer = isRecord(value) ? value : {};
  const inner = outer.wireframe ?? outer.page ?? outer.screen;
  // A screen may be wrapped in an outer object. The inner fields win over the outer ones, but a
  // list of nodes outside means that nothing is unwrapped.
  const screen: Written = isRecord(inner) && !Array.isArray(outer.nodes) ? { ...outer, ...inner } : outer;
  const notes: string[] = [];
  const spec = lookSpec(screen);
  const records = (Array.isArray(screen.nodes) ? screen.nodes : []).filter(isRecord);
  const known = records.flatMap((record): (Written & { readonly type: string })[] => {
    const type = typeOf(record.type);
    return type ? [{ ...record, type }] : [];
  });
  // The set names each unknown type once, and the note shows eight at most.
  const unknown = [...new Set(records.filter(({ type }) => !typeOf(type)).map(({ type }) => String(type ?? 'without a type')))];
  if (unknown.length > 0)
    notes.push(`Left out, as there are no such widgets: ${unknown.slice(0, 8).join(', ')}${unknown.length > 8 ? ' …' : ''}.`);
  const { title, device } = screen;
  const size = { w: sideOf(screen.w ?? screen.width), h: sideOf(screen.h ?? screen.height) };
  const frame = isRecord(screen.frame) ? screen.frame : {};
  // Sizes on the screen itself come before those in its frame, for each side separately.
  const asked = { w: size.w ?? sideOf(frame.w), h: size.h ?? sideOf(frame.h) };
  const key = deviceKey(device, { ...(asked.w && { w: asked.w }), ...(asked.h && { h: asked.h }) });
  if (device !== undefined && !key) notes.push(`There is no device "${String(device).slice(0, 40)}", so the screen has none around it.`);
  // A single coordinate on one widget is enough to count as placed; the widgets without one then
  // stand at 0.
  const isPlaced = known.some(({ x, y, left, top }) => [x, y, left, top].some((value) => value !== undefined));
  if (!isPlaced && (known.length > 0 || Array.isArray(screen.sections))) {
    // Known widgets come before sections, which are used only when there are none.
    const sections = known.length > 0 ? [{ rows: known }] : screen.sections;
    if (known.length > 0 && known.length === records.length) notes.push('The widgets have no places, so they stand one below the other.');
    return finish({ ...flowScreen({ device: key ?? 'phone', title, sections }, spec), ...spec }, notes);
  }
  // Shorter and longer names are both read, and a missing size comes from the registry. An input
  // with left 16 and width 300 gets x 16, w 300 and the usual height.
  const nodes = known.map((record): unknown => {
    const widget = WIDGETS.get(record.type);
    const props = { ...(isRecord(record.props) && record.props), ...propsOf(record, 'left') };
    return {
      ...record,
      x: num(record.x ?? record.left, 0),
      y: num(record.y ?? record.top, 0),
      w: num(record.w ?? record.width, widget?.w ?? 40),
      h: num(record.h ?? record.height, widget?.h ?? 24),
      props,
    };
  });
  // A size counts only with both sides given; otherwise finish works it out.
  const page = { device: key ?? 'none', ...(asked.w && asked.h && { w: asked.w, h: asked.h }), nodes: nodes as WireframeNode[], ...spec };
  return finish({ ...page, ...(typeof title === 'string' && { title }) }, notes);
}

/** People write the name of a widget as they read it. */
function typeOf(type: unknown): string | undefined {
  const plain = (name: string) => name.toLowerCase().replace(/[^a-z\d]/g, '');
  if (typeof type !== 'string') return undefined;
  if (WIDGETS.has(type)) return type;
  const name = plain(type);
  // "Text input" is reduced to "textinput" and compared with keys and labels reduced in the same
  // way.
  return [...WIDGETS].find(([key, { label }]) => plain(key) === name || plain(label) === name)?.[0];
}

const sideOf = (value: unknown): number | undefined => {
  const side = num(value, 0);
  // Zero and less mean no size at all, while 50 becomes 120 and 70,000 becomes 50,000.
  return side > 0 ? Math.round(clamp(side, 120, 50_000)) : undefined;
};

/** Everything that enters a document goes through its reader. */
function finish(page: WireframePage, notes: readonly string[]): ImportedScreen {
  const { device = 'none' } = page;
  const title = cutText(page.title?.trim() ?? '', longestTitle);
  // Ids are renewed after reading, so parents are matched among the nodes that the reader gave
  // back.
  const all = withNewIds(readWireframe({ nodes: page.nodes }).nodes);
  if (all.length === 0) throw new ImportProblem('There are no widgets in this text.');
  // Cut before the size is measured, so widgets that are left out do not make the screen higher.
  const nodes = all.slice(0, mostWidgets);
  const cut =
    all.length > nodes.length
      ? [`A screen holds ${countText(mostWidgets)} widgets. The other ${countText(all.length - nodes.length)} are left out.`]
      : [];
  const { w: usualW, h: usualH } = deviceOr(device);
  // Without a given side, the farthest edge counts if it lies beyond the usual size: a widget at y
  // 900 with height 200 asks for 1100.
  const reach = (side: 'w' | 'h', usual: number) =>
    page[side] ?? Math.max(usual, Math.ceil(Math.max(...nodes.map((node) => node[side === 'w' ? 'x' : 'y'] + node[side]))));
  const size = { w: page.w ?? usualW, h: device === 'none' ? reach('h', usualH) : (page.h ?? usualH) };
  // The worked-out values come after the spread of the page, so they replace what it held.
  return { page: { ...page, ...size, device, nodes, title }, notes: [...notes, ...cut] };
}
