import type { LinesInOrder, LinesSaid } from '#contract/ai/board-work.ts';
import type { CompactComponent } from '../model/compact-form.ts';
import type { QZ_Component } from '../model/QZ_Component.ts';
import type { QZ_Page } from '../model/QZ_Page.ts';
import { readMergedJSON } from '../model/sharing/merge.ts';
import { isSame } from '../model/values.ts';
import { phrasesOf } from './about.ts';
import { cut, textOf } from './board/lines.ts';
import { nameIn, normalised } from './board/scan.ts';
import type { Texts } from './changing.ts';

/** What a model may change in a single thing, as the user calls it. */
const aspects: Readonly<Record<string, readonly string[]>> = {
  place: ['x', 'y'],
  size: ['w', 'h'],
  words: ['text', 'labelCollection'],
  colour: ['fc', 'arrowColor'],
  'colour of letters': ['fontColor'],
  'size of letters': ['fontSize'],
  boldness: ['fw'],
  alignment: ['textAlign'],
  edge: ['bt'],
  line: ['arrowStyle'],
};

const properties: Readonly<Record<string, string>> = {
  w: 'width',
  h: 'height',
  fc: 'fillColors',
  fw: 'fontWeight',
  bt: 'borderType',
};

/** What a thing does not say that was written into it. A kind that says its lines in other words, also those that stay, tells nothing of that. */
export function lackIn(component: QZ_Component, says: readonly LinesSaid[] = []): string | undefined {
  const content: unknown = Reflect.get(component, 'generatedContent');
  const words = normalised(textOf(component));
  // A number or a day may be part of the content that no text tells.
  const values = new Set(`${words} ${JSON.stringify(content)}`.match(/\d{4}-\d\d-\d\d|\d+(?:\.\d+)?/g)?.map(plainValue));
  const isSaid = (said: string) => (/^\d/.test(said) ? values.has(plainValue(said)) : words.includes(normalised(said)));
  const missing = says.flatMap(({ kept, written }) =>
    kept.length > 0 && kept.every(isSaid) ? written.filter((said) => !isSaid(said)) : [],
  );
  const names = new Intl.ListFormat('en').format(missing.map((name) => `“${name}”`));
  return missing.length > 0 ? `“${nameIn(component)}” does not say ${names}.` : undefined;
}

/** Whether lines that were moved lie elsewhere. A kind with an order of its own, by which the others do not stand either, tells nothing. */
export function disorderIn(component: QZ_Component, { all, kept }: LinesInOrder): string | undefined {
  const words = normalised(textOf(component));
  const isInOrder = (names: readonly string[]) => {
    const places = names.map(normalised).flatMap((name) => {
      const [first, last] = [words.indexOf(name), words.lastIndexOf(name)];
      return first >= 0 && first === last ? first : [];
    });
    return places.every((place, index) => index === 0 || place > (places[index - 1] ?? 0));
  };
  return isInOrder(kept) && !isInOrder(all) ? `The lines of “${nameIn(component)}” stand in another order.` : undefined;
}

/**
 * What others have written since a model was told of the lines that it has put in order. Nobody can say where that belongs among them, so it
 * stands wherever they have left room.
 */
export function newcomersIn(component: QZ_Component, told: Texts | undefined, { all, kept }: LinesInOrder): string | undefined {
  // Where a single line goes elsewhere, nothing is sorted.
  if (!told || all.length < kept.length + 2) return undefined;
  const documents = [...told].flatMap(([name, text]) => (text === Reflect.get(component, name) ? [] : (readMergedJSON(text) ?? [])));
  if (documents.length === 0) return undefined;
  const before = JSON.stringify(documents);
  const names = phrasesOf(component).filter((phrase) => /\p{L}/u.test(phrase) && !before.includes(JSON.stringify(phrase).slice(1, -1)));
  const named = names.slice(0, 3).map((name) => `“${cut(name, 60)}”`);
  const listed = new Intl.ListFormat('en').format(named);
  return names.length > 0 ? `${listed} came into “${nameIn(component)}” meanwhile, and may stand out of order.` : undefined;
}

/** Others may have deleted meanwhile what something was put under: it then stands elsewhere. */
export function goneIn(component: QZ_Component, holders: readonly string[] = []): string | undefined {
  const content: unknown = Reflect.get(component, 'generatedContent');
  const all = normalised(`${textOf(component)} ${JSON.stringify(content)}`);
  const gone = holders.filter((name) => !all.includes(normalised(name))).map((name) => `“${name}”`);
  const [names, verb] = [new Intl.ListFormat('en').format(gone), gone.length > 1 ? 'are' : 'is'];
  return gone.length > 0 ? `${names} ${verb} no longer in “${nameIn(component)}”, and what was to come there stands elsewhere.` : undefined;
}

/** 85.50 is 85.5. */
const plainValue = (text: string): string => (text.includes('-') ? text : String(Number(text)));

/**
 * Remembers how things stand that are about to change. The answer then says which of it has not happened: a kind may lack what was to
 * change, and a section that puts its things in order keeps them there.
 */
export function watchChanges(page: QZ_Page, records: readonly CompactComponent[]): () => readonly string[] {
  const changing = records.filter(({ t, id }) => !t && id);
  const read = (component: QZ_Component, key: string): unknown => {
    const value: unknown = Reflect.get(component, (key === 'text' && component.plainText) || (properties[key] ?? key));
    return Array.isArray(value) ? [...value] : value;
  };
  const isSo = (value: unknown, wanted: unknown): boolean => {
    if (Array.isArray(wanted)) return Array.isArray(value) && value.every((each) => isSo(each, wanted[0]));
    if (typeof wanted === 'number') return Math.abs(Number(value) - wanted) < 1;
    return String(value).toLowerCase() === String(wanted).toLowerCase();
  };
  const before = changing.flatMap((record) => {
    const component = page.getComponentByCID(record.id ?? '');
    return component ? { component, record, values: new Map(Object.keys(record).map((key) => [key, read(component, key)])) } : [];
  });
  return () =>
    before.flatMap(({ component, record, values }) => {
      const kept = (key: string) => {
        const wanted = record[(key === 'text' && component.plainText) || key];
        return wanted !== undefined && isSame(read(component, key), values.get(key)) && !isSo(values.get(key), wanted);
      };
      const names = Object.entries(aspects).flatMap(([name, keys]) => (keys.some(kept) ? name : []));
      return names.length > 0 && component.onPage ? `“${nameIn(component)}” has kept its ${new Intl.ListFormat('en').format(names)}.` : [];
    });
}
