/*
 * Turns a stored action, a type with a JSON text, into the envelope from which a component is
 * built. envelopeOf first looks for a converter of the type in mcpTransforms, then for a kind in
 * asStored, whose text goes into the envelope unparsed. All converters but the one for
 * spreadsheets are made by reading, which parses the text, lays the fields taken from it over a
 * fixed envelope and falls back to that envelope on failure.
 */
import { type MadeName, thingOf } from '#contract/ai/things.ts';
import type { StoredAction } from '#contract/managers/QZ_ProjectManager.ts';
import type { Envelope } from './AIToolsController.ts';

type Fields = Record<string, unknown>;

/** Converters from a stored text to an envelope. A text that cannot be read gives the empty envelope of its kind. */
export const mcpTransforms = {
  table: reading({ aitype: 'gencomp', comp: 'QZ_BoardTable_ID', data: { prompt: 'table' } }, ({ style, fields, rows, _tableOp }) => ({
    data: {
      generatedboardtable: JSON.stringify({ style: style ?? {}, fields: fields ?? [], rows: rows ?? [] }),
      ...(_tableOp !== undefined && { tableOp: _tableOp }),
    },
  })),

  chart: reading(
    { aitype: 'gencomp', charts: true, data: { prompt: 'chart' } },
    ({ componentType: comp, chartData: data, title, chartColors }) => ({
      ...(comp !== undefined && { comp: String(comp) }),
      data: { generatedcharts: JSON.stringify({ data, title, ...(hasItems(chartColors) && { chartColors }) }) },
    }),
  ),

  // Falls back to the stored text itself, not to an envelope without content, so a sheet that
  // fails to parse is still handed on.
  spreadsheet(json: string): Envelope {
    const envelope = { aitype: 'gencomp', comp: 'QZ_Spreadsheet_ID', data: { prompt: 'spreadsheet', generatedtext: json } };
    try {
      // The cells, formulas and formatting are JSON texts within the JSON, hence defaults that are
      // strings and a second parse. The cells have no default: without them the parse throws and
      // the text stays as stored. {"cellData":"[[1]]","rows":1} becomes
      // {"data":[[1]],"formulas":{},"rows":1,"formatting":{}}.
      const { cellData, formulas = '{}', rows, cols, formatting = '{}' } = JSON.parse(json);
      const sheet = { data: JSON.parse(cellData), formulas: JSON.parse(formulas), rows, cols, formatting: JSON.parse(formatting) };
      return { ...envelope, data: { ...envelope.data, generatedtext: JSON.stringify(sheet) } };
    } catch {
      return envelope;
    }
  },

  codeblock: reading(
    { aitype: 'gencomp', comp: 'QZ_CodeBlock_ID', data: { prompt: 'code', generatedDoc: '' } },
    ({ code: generatedDoc = '', language, title }) => ({
      generatedDoc,
      codeLanguage: language || 'plaintext',
      codeTitle: title || 'Code',
      data: { generatedDoc },
    }),
  ),

  wireframelite: reading(
    { aitype: 'genwireframelite', comp: 'QZ_WireframeLite_ID', data: { prompt: 'wireframe' } },
    ({ paintObjects, apptype, title, viewportWidth }) => ({
      ...present({ paintObjects, apptype }),
      viewportWidth: Number.parseInt(String(viewportWidth), 10) || null,
      data: present({ wireframeTitle: title }),
    }),
  ),

  prototypelite: reading({ aitype: 'genprototypelite', comp: 'QZ_PrototypeLite_ID', data: { prompt: 'prototype' } }, (stored) => ({
    data: {
      clientCreateComp: 'QZ_PrototypeLite_ID',
      ...pick(stored, 'cid', 'deviceType', 'deviceWidth', 'deviceHeight', 'deviceLabel'),
      ...prototypeFields({ ...stored, prototypeCid: stored.prototypeCid ?? stored.cid }),
    },
  })),

  edit_prototype: reading(
    { aitype: 'genprototypelite', comp: 'QZ_PrototypeLite_ID', data: { prompt: 'prototype element edit' } },
    (stored) => ({ data: prototypeFields(stored) }),
  ),

  artifact: reading({ aitype: 'genartifact', comp: 'QZ_Artifact_ID', data: { prompt: 'artifact' } }, (stored) => ({
    data: {
      clientCreateComp: 'QZ_Artifact_ID',
      artifactCid: stored.cid,
      artifactDataRev: 0,
      artifactDataHint: '',
      artifactUiRev: 0,
      artifactFormat: 1,
      ...pick(stored, 'cid', 'artifactPath', 'artifactRev', 'artifactDataRev', 'artifactVersion', 'artifactEntry', 'artifactToken'),
      ...pick(stored, 'artifactCid', 'artifactTitle', 'artifactDataHint', 'artifactWidth', 'artifactHeight', 'artifactUiRev'),
      ...pick(stored, 'artifactFormat'),
      artifactUses3d: Boolean(stored.artifactUses3d),
    },
  })),

  update_artifact_data: reading(
    { aitype: 'genartifact', comp: 'QZ_Artifact_ID', data: { prompt: 'artifact content update' } },
    (stored) => ({
      data: {
        artifactDataOnly: true,
        ...pick(stored, 'artifactPath', 'artifactEntry', 'artifactToken', 'artifactCid', 'artifactRev', 'artifactDataRev'),
      },
    }),
  ),
} satisfies Record<string, (json: string) => Envelope>;

/** The actions whose component reads the stored text as it is. */
const asStored: Readonly<Record<string, MadeName>> = {
  doc: 'document',
  calendar: 'calendar',
  gantt: 'gantt',
  kanban: 'kanban',
  storyboard: 'storyboard',
  timeline: 'timeline',
  checklist: 'checklist',
  wheel: 'wheel',
  tree: 'tree',
  mindmap: 'mindmap',
  cjm: 'journey',
};

/** Converts a stored action into the envelope that the builders take; undefined for an unknown type. */
export function envelopeOf({ type, json }: StoredAction): Envelope | undefined {
  // Only the lookup uses the other name; the prompt below keeps the type as it was stored, so
  // markdown stays markdown there.
  const name = type === 'markdown' ? 'doc' : type;
  // Own keys only: a type such as toString would otherwise find an inherited function and call it.
  if (Object.hasOwn(mcpTransforms, name)) return mcpTransforms[name as keyof typeof mcpTransforms](json);
  const made = Object.hasOwn(asStored, name) ? asStored[name] : undefined;
  if (!made) return undefined;
  const { comp, field = '' } = thingOf(made);
  // What another program has written is edited as a document, not as markdown.
  return { aitype: 'gencomp', comp: made === 'document' ? 'QZ_Document_ID' : comp, data: { [field]: json, prompt: type } };
}

/**
 * Has to stay a function declaration, because mcpTransforms calls it further up while the module
 * loads. The constants below are used only once a text is converted, so they may come later.
 */
function reading(empty: Envelope, take: (stored: Fields) => Partial<Envelope>): (json: string) => Envelope {
  return (json) => {
    try {
      // Object() makes an empty object of null, so the converters can take fields from it without
      // throwing. A stored null is therefore read like {}, and a table still gets its empty rows.
      const taken = take(Object(JSON.parse(json)));
      // Fields at the top replace those of the fixed envelope, but data is merged one level deep,
      // so the prompt survives: a chart ends up with both prompt and generatedcharts.
      return { ...empty, ...taken, data: { ...empty.data, ...taken.data } };
    } catch {
      // Every failed conversion of a kind answers this same object, so whoever writes into it
      // changes the later answers too. An error thrown by take ends here as well.
      return empty;
    }
  };
}

/**
 * The empty list comes first, so that screens which are missing or null leave it standing. The cid
 * is not passed on from here; prototypelite adds it by itself, and an edit goes by its
 * prototypeCid.
 */
const prototypeFields = (stored: Fields): Fields => ({
  prototypeScreens: [],
  ...pick(stored, 'prototypePath', 'prototypeVersion', 'prototypeEntry', 'prototypeToken', 'prototypeCid', 'prototypeMode'),
  ...pick(stored, 'prototypeTitle', 'prototypeScreens'),
});

const present = (fields: Fields) => pick(fields, ...Object.keys(fields));
/**
 * Leaves out null as well as undefined, but keeps 0, false and empty texts. That lets defaults
 * spread before it hold: a stored artifactDataRev of null leaves the 0, whereas a stored 3
 * replaces it.
 */
const pick = (fields: Fields, ...names: string[]): Fields =>
  Object.fromEntries(names.flatMap((name) => (fields[name] === undefined || fields[name] === null ? [] : [[name, fields[name]]])));
const hasItems = (list: unknown) => Array.isArray(list) && list.length > 0;
