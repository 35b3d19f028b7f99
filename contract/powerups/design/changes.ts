import { isRecord } from '../../plain-data.ts';
import { connectElements } from './connecting.ts';
import { type DesignDocument, dissolveSingles, pageOf } from './document.ts';
import { cleanEl, type DesignElement, type ElementOf } from './elements.ts';
import { readNumber } from './fields.ts';
import { chosenElements, layerChanges, setFree } from './layers.ts';
import { makeRoomForText } from './making-room.ts';
import { pageChanges } from './pages.ts';
import { pictureChanges } from './pictures.ts';
import { encodeQr } from './qr.ts';

/** Fields of one element; nothing stands for one that goes. */
export type ElementFields = { readonly id: string } & Readonly<Record<string, unknown>>;

/** What can be done to the page of a design that shows. */
export const designChanges = {
  ...layerChanges,
  ...pageChanges,
  ...pictureChanges,
  connect: connectElements,

  /** Sets a field of these elements; nothing removes it. A locked element takes no other than `lock`. */
  applyProp(document: DesignDocument, { ids, key, value }: { ids: readonly string[]; key: string; value: unknown }): void {
    const els = chosenElements(pageOf(document)?.els ?? [], ids).map(({ id }) => ({ id, [key]: value }));
    designChanges.applyProps(document, { els });
  },

  /** Sets several fields in their order, of which each element has its own values. */
  applyProps(document: DesignDocument, { els }: { els: readonly ElementFields[] }): void {
    const page = pageOf(document);
    const fields = new Map(els.map(({ id, ...props }) => [id, Object.entries(props)]));
    const changed = (element: DesignElement) =>
      (fields.get(element.id) ?? []).reduce((before, [key, value]) => withProp(before, key, value), element);
    if (page) page.els = page.els.map(changed);
  },

  /** Makes connectors plain lines, where they are. */
  detach(document: DesignDocument, { ids }: { ids: readonly string[] }): void {
    const page = pageOf(document);
    for (const line of chosenElements(page?.els ?? [], ids)) if (page && line.type === 'line' && !line.lock) setFree(line, page);
  },

  /** Gives elements another look, each by the fields that change; nothing removes one. Where they lie, and in which group, stays; `dy` moves one that is higher or lower then. What is locked takes one only `withLocked`. */
  applyTheme(document: DesignDocument, { els, withLocked = false }: { els: readonly ElementFields[]; withLocked?: boolean }): void {
    const page = pageOf(document);
    const fields = new Map(els.map((each) => [each.id, each]));
    const themed = (element: DesignElement) => {
      const next = element.lock && !withLocked ? undefined : fields.get(element.id);
      if (!next) return element;
      const { id, type, x, g, name, hidden } = element;
      const y = element.y + (readNumber(next.dy) ?? 0);
      return cleanEl({ ...element, ...next, id, type, x, y, g, name, hidden }) ?? element;
    };
    if (page) page.els = page.els.map(themed);
  },

  /** What is written in a text, and the place of one that has grown with it, for which others make room; without a word it goes. */
  write(document: DesignDocument, { id, text, ...place }: { id: string; text: string; x?: number; w?: number; h?: number }): void {
    if (!text.trim()) {
      designChanges.delete(document, { ids: [id] });
      return;
    }
    const page = pageOf(document);
    const before = page?.els.find((element) => element.id === id);
    designChanges.applyProps(document, { els: [{ id, text, ...place }] });
    if (page && before && place.h) makeRoomForText(page, id, before.h);
  },

  /** What is locked stays. The connectors that the others held become plain lines, where they last were. */
  delete(document: DesignDocument, { ids }: { ids: readonly string[] }): void {
    const page = pageOf(document);
    const gone = chosenElements(page?.els ?? [], ids).flatMap(({ id, lock }) => (lock ? [] : id));
    if (!page || gone.length === 0) return;
    for (const line of page.els) if (line.type === 'line' && holds(line, gone)) setFree(line, page);
    page.els = page.els.filter(({ id }) => !gone.includes(id));
    dissolveSingles(page.els);
  },
};

const holds = ({ from = '', to = '' }: ElementOf<'line'>, ids: readonly string[]) => ids.includes(from) || ids.includes(to);

function withProp(element: DesignElement, name: string, value: unknown): DesignElement {
  const key = keyFor(element, name, value);
  if (!key || (element.lock && key !== 'lock')) return element;
  const next: Record<string, unknown> = { ...element, [key]: value ?? undefined };
  if (element.type === 'text' && key === 'color') delete next.fill;
  Object.assign(next, followers(element, key, value));
  const cleaned = cleanEl(next);
  if (cleaned?.type === 'qr') Object.assign(cleaned, !cleaned.m && encodeQr(cleaned.data));
  return cleaned ?? element;
}

/** A colour is what fills a shape, and a text is filled with its colour unless it gets a gradient. A picture has none. */
function keyFor({ type }: DesignElement, key: string, value: unknown): string | undefined {
  if (key === 'id' || key === 'type') return undefined;
  if (key === 'color' && type === 'image') return undefined;
  if (key === 'color' && type === 'shape') return 'fill';
  return key === 'fill' && type === 'text' && !isRecord(value) ? 'color' : key;
}

/** A border needs a colour and a width, and hollow letters are their outline. */
function followers(element: DesignElement, key: string, value: unknown): object | undefined {
  if (element.type === 'text' && key === 'hollow' && value && !element.stroke)
    return { stroke: { color: element.color, w: Math.max(1, Math.round(element.size * 0.04)) } };
  if (element.type !== 'shape' && element.type !== 'image') return undefined;
  if (key === 'stroke' && value && !element.sw) return { sw: Math.max(2, Math.round(Math.min(element.w, element.h) * 0.02)) };
  if (key === 'sw' && (readNumber(value) ?? 0) > 0 && !element.stroke) return { stroke: element.type === 'image' ? '#ffffff' : '#111111' };
  return undefined;
}
