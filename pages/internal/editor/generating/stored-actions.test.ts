/*
 * Runs stored actions through envelopeOf and compares the whole envelopes. Each row of the table
 * becomes a test of its own, with a type, what was stored and the envelope expected; a last test
 * covers types that have no converter.
 */
import { expect, test } from 'vitest';
import { envelopeOf } from './stored-actions.ts';

/**
 * A string is the stored text itself, while an object is turned into JSON first. So a row can also
 * hold a text that does not parse, such as the single brace of the table case.
 */
const cases: [what: string, type: string, stored: object | string, envelope: object][] = [
  [
    'rendered markdown is a document',
    'markdown',
    '# Plan',
    { aitype: 'gencomp', comp: 'QZ_Document_ID', data: { generatedDoc: '# Plan', prompt: 'markdown' } },
  ],
  [
    'a chart may not say of which kind it is',
    'chart',
    { chartData: 'A,1', title: 'T', chartColors: [] },
    { aitype: 'gencomp', charts: true, data: { prompt: 'chart', generatedcharts: '{"data":"A,1","title":"T"}' } },
  ],
  [
    'a text that cannot be read gives an empty table',
    'table',
    '{',
    { aitype: 'gencomp', comp: 'QZ_BoardTable_ID', data: { prompt: 'table' } },
  ],
  [
    'a sheet that cannot be read stays as it is',
    'spreadsheet',
    '{"cellData":"["}',
    { aitype: 'gencomp', comp: 'QZ_Spreadsheet_ID', data: { prompt: 'spreadsheet', generatedtext: '{"cellData":"["}' } },
  ],
  [
    'a width is a whole number',
    'wireframelite',
    { paintObjects: [], viewportWidth: '390px' },
    { aitype: 'genwireframelite', comp: 'QZ_WireframeLite_ID', paintObjects: [], viewportWidth: 390, data: { prompt: 'wireframe' } },
  ],
  [
    'or there is none',
    'wireframelite',
    { viewportWidth: 'wide', title: 'Home' },
    {
      aitype: 'genwireframelite',
      comp: 'QZ_WireframeLite_ID',
      viewportWidth: null,
      data: { prompt: 'wireframe', wireframeTitle: 'Home' },
    },
  ],
  [
    'an artifact is named by the id of its component',
    'artifact',
    { cid: 'c', artifactPath: 'p', artifactDataRev: null },
    {
      aitype: 'genartifact',
      comp: 'QZ_Artifact_ID',
      data: {
        prompt: 'artifact',
        clientCreateComp: 'QZ_Artifact_ID',
        cid: 'c',
        artifactCid: 'c',
        artifactPath: 'p',
        artifactUses3d: false,
        artifactDataRev: 0,
        artifactDataHint: '',
        artifactUiRev: 0,
        artifactFormat: 1,
      },
    },
  ],
  [
    'an edit of a prototype makes no component',
    'edit_prototype',
    { cid: 'c', prototypePath: 'p' },
    {
      aitype: 'genprototypelite',
      comp: 'QZ_PrototypeLite_ID',
      data: { prompt: 'prototype element edit', prototypePath: 'p', prototypeScreens: [] },
    },
  ],
];

test.each(cases)('%s', (_what, type, stored, envelope) => {
  // toEqual passes over keys whose value is undefined, so a field left undefined counts as left
  // out. Null does count, which is why the width that cannot be read is expected as null.
  expect(envelopeOf({ type, json: typeof stored === 'string' ? stored : JSON.stringify(stored) })).toEqual(envelope);
});

// Plain objects inherit toString, so this name shows that the lookup takes own keys only; hologram
// is in neither table.
test('a type that is unknown here gives nothing', () => {
  expect(['toString', 'hologram'].map((type) => envelopeOf({ type, json: '{}' }))).toEqual([undefined, undefined]);
});
