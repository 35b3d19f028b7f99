/*
 * Defines the tools that draw charts and spreadsheets from an agent's values. The shapes check the
 * outline of the arguments, and the transforms turn them into the JSON text that the component
 * reads. Cells are let through loosely by the shape and checked one by one in readCells, which
 * throws with the name of the argument, so that the agent can correct it.
 */
import { z } from 'zod';
import { isRecord } from '#contract/plain-data.ts';
import { parseCellId } from '#contract/powerups/spreadsheet/cells.ts';
import { percentRule } from '#contract/powerups/spreadsheet/functions.ts';
import { type AgentTool, defineAgentTool } from '../ToolRegistry.ts';

const charts = [
  'QZ_VerticalBarChart',
  'QZ_HorizontalBarChart',
  'QZ_HorizontalLineChart',
  'QZ_AreaChart',
  'QZ_PieChart2',
  'QZ_RadarChart',
  'QZ_ScatterChart',
  'QZ_BubbleChart',
] as const;

/**
 * The values are left unknown here, because what fits differs from one argument to the next.
 * readCells checks them later, after it has parsed a text.
 */
const cells = (holds: string) =>
  z
    .union([z.record(z.string(), z.unknown()), z.string()])
    .optional()
    .describe(`By the names of the cells, as A1: ${holds}. An object, or its JSON text`);

/**
 * 0 passes the shape, but the sheet takes it as not given.
 */
const count = (what: string) => z.int().min(0).max(1000).optional().describe(`How many ${what}`);

export const dataTools: readonly AgentTool[] = [
  defineAgentTool({
    mcpToolName: 'render_chart',
    mcpDescription: [
      'Draws a chart of comma-separated values. The first line is "Legends," and what is compared, each further line a series:',
      '"Legends,May,June\\nOslo,3,4\\nRome,20,24". A pie chart has two lines: the names, and their values.',
      'A scatter chart has "Legends,X,Y" and a line for each point with its series; a bubble its size as a third number.',
    ].join(' '),
    shape: z.object({
      chartData: z.string().regex(/\d/, 'There are no values in it.'),
      title: z.string().optional(),
      componentType: z.enum(charts).optional(),
      chartColors: z.array(z.unknown()).optional().describe('One for each series, as "#3f7cac"'),
    }),
    clientAitype: 'gencomp',
    clientPrompt: 'chart',
    clientPromptField: 'title',
    clientDataField: 'generatedcharts',
    recipeOutputKeys: ['chart'],
    // The class is chosen per call, and a vertical bar chart stands in when none is named. An
    // empty list of colours has the length 0, so the key is left out of the JSON altogether.
    clientTransform({ chartData, title = '', chartColors, componentType: comp = 'QZ_VerticalBarChart' }) {
      // Agents often escape a line break twice, so that a backslash and an "n" arrive. Without
      // this the whole chart would be a single line. Real line breaks pass unchanged.
      const data = chartData.replaceAll('\\n', '\n');
      return { comp, charts: true, dataValue: JSON.stringify({ data, title, ...(chartColors?.length && { chartColors }) }) };
    },
  }),
  defineAgentTool({
    mcpToolName: 'render_spreadsheet',
    mcpDescription: `Draws a spreadsheet that calculates. A cell holds a text, a number or a formula, as "=SUM(B2:B9)". ${percentRule}`,
    shape: z.object({
      cellData: cells('what stands in them'),
      formulas: cells('their formulas'),
      rows: count('rows'),
      cols: count('columns'),
      formatting: cells('looks, as { "bold": true }'),
      cellFormats: cells('"text", "number", "currency", "percentage" or "date"'),
      cellFormatOptions: cells('as { "currency": "EUR", "decimals": 2 }'),
    }),
    clientAitype: 'gencomp',
    clientComp: 'QZ_Spreadsheet_ID',
    clientPrompt: 'spreadsheet',
    clientDataField: 'generatedtext',
    recipeOutputKeys: ['spreadsheet'],
    // With || a 0 gives the default as a missing number does: 10 rows and 5 columns. Texts and
    // formats may hold texts or numbers, while looks and options must hold objects.
    clientTransform: ({ rows, cols, cellData, ...looks }) =>
      JSON.stringify({
        data: readCells('cellData', cellData, isText),
        formulas: readCells('formulas', looks.formulas, isText),
        rows: rows || 10,
        cols: cols || 5,
        formatting: readCells('formatting', looks.formatting, isRecord),
        cellFormats: readCells('cellFormats', looks.cellFormats, isText),
        cellFormatOptions: readCells('cellFormatOptions', looks.cellFormatOptions, isRecord),
      }),
  }),
];

/**
 * Numbers count as text here, so { "A1": 3 } is fine, but true and null are refused.
 */
const isText = (value: unknown) => typeof value === 'string' || typeof value === 'number';

/** What cannot be read is refused: it would be missing in the sheet, and nobody told. */
function readCells(name: string, given: unknown, isFit: (value: unknown) => boolean): Record<string, unknown> {
  // A missing argument and an empty text both mean no cells, and are no error.
  if (given === undefined || given === '') return {};
  let value = given;
  try {
    if (typeof given === 'string') value = JSON.parse(given);
  } catch (error) {
    throw new Error(`${name} is no valid JSON: ${(error as Error).message}`);
  }
  // Also catches a text that is valid JSON but no object, such as "null" or "3".
  if (!isRecord(value)) throw new Error(`${name} must be an object, with the names of cells as its keys.`);
  // Stops at the first wrong cell, so an agent with several mistakes hears of them one at a time.
  // { "A1": true } gives: cellData has true for "A1", which cannot be read.
  const wrong = Object.entries(value).find(([cell, entry]) => !parseCellId(cell) || !isFit(entry));
  if (wrong) throw new Error(`${name} has ${JSON.stringify(wrong[1])} for "${wrong[0]}", which cannot be read.`);
  return value;
}
