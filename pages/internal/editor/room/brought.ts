import { plainWords } from '#common/utils/plain-words.ts';
import { isRecord } from '#contract/plain-data.ts';
import type { Act } from '#contract/rooms/acts.ts';
import type { Edit } from '#contract/rooms/edits.ts';
import { isLook } from '../components/base/is-look.ts';
import { readMergedJSON } from '../model/sharing/merge.ts';
import type { Back } from '../model/sharing/way-back.ts';
import type { SeenFields } from '../powerups/boardtable/seen-fields.ts';
import { addedBy } from './writes.ts';

/** What an edit has brought to a page: a component, or words in one. */
export interface Brought {
  readonly cid: string;
  readonly words: readonly string[];
}

const known = new WeakMap<Edit, readonly Brought[]>();

/** Each edit is read once, however often others change the same page meanwhile. */
export function broughtBy(edit: Edit): readonly Brought[] {
  const brought = known.get(edit) ?? read(edit);
  known.set(edit, brought);
  return brought;
}

/** The words of an edit to the project itself, such as the name of a page. */
export function wordsOfTree(edit: Edit): string {
  if (edit.cmd === 'renamePage' || edit.cmd === 'addPage') return edit.pageName;
  if (edit.cmd === 'projectSection') return plainWords(edit.xml);
  if (edit.cmd !== 'sidebarConceptBuilder') return '';
  return Object.values(edit.record)
    .filter((text) => text.includes(' '))
    .join('\n');
}

function read(edit: Edit): Brought[] {
  if (edit.cmd !== 'changesync') return [];
  const { changeobj: change } = edit;
  if (change.type === 'undoChange') return addedBy(change).map((cid) => ({ cid, words: [] }));
  if (change.type !== 'propSingle') return [];
  const { cid, act, patch } = change;
  // Whether a long patch suffices takes a while to find, and matters only where the whole text is missing.
  const { propValue = change.patchSuffices && '' } = change;
  if (typeof propValue !== 'string') return [];
  if (act) return act.type === 'vote' || act.type === 'recount' ? [] : [{ cid, words: wordsOfAct(act) }];
  const words = patch === undefined ? [] : wordsOf(JSON.parse(patch), propValue);
  return words.length > 0 ? [{ cid, words }] : [];
}

function wordsOfAct(act: Act): string[] {
  if (act.type === 'task') return act.to?.item ? [act.to.item] : [];
  if (act.type === 'list') return leavesOf(readMergedJSON(act.text));
  return act.type === 'propose' ? [act.text] : [];
}

/** The new words of a text, as `model/sharing/merge.ts` writes down what has changed in it. */
function wordsOf(patch: unknown, whole: string): string[] {
  const { words, seen } = Object(patch);
  return (words ? wordsAt(words, whole) : seen ? ofTable(patch, seen) : newIn(patch, '')).filter((text) => /[\p{L}\p{N}]/u.test(text));
}

/** Whoever converts a field has written none of its cells, and whoever chooses an option has written its name. */
function ofTable(patch: unknown, { fields, people = [], converted }: SeenFields): string[] {
  const options = fields.flatMap(({ options = [] }) => options.map(({ id, l }) => [id, l] as const));
  const names = new Map([...options, ...people.map(({ id, name }) => [id, name] as const)]);
  return newIn(converted ? converted.rest : patch, '').map((text) => names.get(text) ?? text);
}

/** A word that was begun before is one with its end. */
function wordsAt([start, length]: Back, whole: string): string[] {
  if (length === 0) return [];
  const [before] = /[\p{L}\p{M}\p{N}]*$/u.exec(whole.slice(0, start)) ?? [''];
  const [after] = /^[\p{L}\p{M}\p{N}]*/u.exec(whole.slice(start + length)) ?? [''];
  const text = whole.slice(start - before.length, start + length + after.length);
  // A rich text has its form between the words, and its headings have ids.
  const bare = text.replaceAll(
    /\\*"attributes\\*":\{[^}]*\}|\\*"id\\*":\\*"q[\da-f-]{36}\\*"(?:,\\*"num\\*":\\*"\d\\*")?|\\*"\w+\\*":|\\+n/g,
    ' ',
  );
  return plainWords(bare).match(/[\p{L}\p{M}\p{N}]+/gu) ?? [];
}

function newIn(patch: unknown, key: string, isCell = false): string[] {
  if (!isRecord(patch)) return [];
  const { set, key: named = key, keys, placed, changed } = patch;
  if (set !== undefined) return leavesOf(set, String(named), isCell);
  return [
    ...(Array.isArray(keys) ? keys : []).flatMap(([name, each]) => newIn(each, name, key === 'cells')),
    ...(Array.isArray(changed) ? changed : []).flatMap(([, each]) => newIn(each, key)),
    ...(Array.isArray(placed) ? placed : []).flatMap(({ value }) => leavesOf(value, key)),
  ];
}

/** Fields in which one chooses, and writes nothing. */
const ofChoices =
  /^(?:status|priority|state|kind|mode|view|align|side|position|format|lang|language|date|start|end|url|src|shape|figure|fill|stroke|font|fontFamily)$/i;

/** Nobody writes a time or a colour like that. */
const isForm = (text: string) => /^(?:\d{4}-\d\d-\d\dT[\d:.]+Z|#[\da-f]{3}(?:[\da-f]{3}(?:[\da-f]{2})?)?)$/i.test(text);

/** All words in a value of a document. A number is one in the cell of a table; elsewhere it is a size or a place. */
export function leavesOf(value: unknown, key = '', isCell = false): string[] {
  if (typeof value === 'number') return isCell ? [String(value)] : [];
  if (typeof value === 'string') return isLook(key) || ofChoices.test(key) || isForm(value) ? [] : [plainWords(value)];
  if (Array.isArray(value)) return value.flatMap((item) => leavesOf(item, key));
  return isRecord(value) ? Object.entries(value).flatMap(([name, inner]) => leavesOf(inner, name, key === 'cells')) : [];
}
