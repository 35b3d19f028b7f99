/*
 * Works out once, as the module loads, which groups of the catalogue each built-in category lists,
 * and picks between the sets for boards and for wireframes at each call. Both sets have a
 * "featured" category, because other code falls back on that id.
 */
import type { PackRecord } from '#contract/records/SavedComponentRecord.ts';
import { kind } from '../../components/base/family.ts';
import { twins } from '../../components/base/twins.ts';
import type { Groups } from './ComponentListState.ts';
import { catalogue } from './catalogue.ts';
import { readyMade } from './ready-made.ts';

/** A set of components that the palette shows as a whole. "featured" comes with the editor; a project's symbols have its id. */
export type QZ_CompCategory = Pick<PackRecord, 'id' | 'name'> & Partial<PackRecord>;

const offered = Object.entries(catalogue);
const grid = offered.flatMap(([, items]) => items).find(({ n }) => n === 'QZ_AdvancedDataGrid');

const sketchy: Groups = Object.fromEntries(
  offered
    .map(([name, items]) => {
      // The data grid is matched as the very object found above and becomes a new kind that keeps
      // its outline; another item is copied under the name of its twin, or dropped when it has
      // none.
      const drawn = items.flatMap((item) => {
        const twin = twins[item.n];
        if (item === grid) return kind('QZ_SketchDataGrid', 'Data grid', 'table rows columns', item.outline ?? '', item.solid);
        return twin ? { ...item, n: twin } : [];
      });
      return [name, drawn] as const;
    })
    .filter(([, items]) => items.length > 0),
);

const essentials = Object.fromEntries(
  offered.map(([name, items]) => [
    name,
    [...items.filter(({ isOfBoards }) => !isOfBoards), ...(name === 'Form controls' ? readyMade : [])],
  ]),
);

/**
 * One matching item keeps its whole group. The pattern is anchored at both ends: QZ_Button2
 * counts, QZ_Button does not.
 */
const forms = Object.fromEntries(
  offered.filter(([, items]) => items.some(({ n }) => /^QZ_(Button2|TextInput2|CheckBox2|ProgressBar2|DateInput)$/.test(n))),
);

const flow = Object.fromEntries(offered.filter(([name]) => ['Annotations', 'Text and shapes', 'Lines and arrows'].includes(name)));

type BuiltIn = readonly (QZ_CompCategory & { groups: Groups })[];

const ofBoth: BuiltIn = [
  { id: 'qzofflinesketchcomps', name: 'Sketchy UI', builtin: true, groups: sketchy },
  { id: 'qzofflineform', name: 'Form elements', builtin: true, groups: forms },
];
const ofWireframes: BuiltIn = [{ id: 'featured', name: 'Lattico essentials', builtin: true, groups: essentials }, ...ofBoth];
const ofBoards: BuiltIn = [
  { id: 'featured', name: 'Common', builtin: true, groups: catalogue },
  { id: 'qzofflineallflow', name: 'Flow Comps', builtin: true, groups: flow },
  ...ofBoth,
];

/** The categories that need no service, with what they list. */
export const offlineCategories = (): BuiltIn => (qz_main.IDEAMODE ? ofBoards : ofWireframes);

/**
 * Undefined means that the category is not built in, so callers fetch it or fall back. For boards,
 * "featured" gives the catalogue itself, not a copy.
 */
export const builtInGroups = (id: string): Groups | undefined => offlineCategories().find((category) => category.id === id)?.groups;
