/*
 * Offers agents the kinds of things that the service's own AI can write. For each, fromKind joins
 * three sources: the names and the field from the contract, the shape of the answer from the kind,
 * and the description given here. When a tool is called, the kind's reply makes the fields of the
 * component, and the transform splits them into the main value and the rest. The lists at the end
 * group the tools by their use.
 */
import { z } from 'zod';
import { type MadeName, outputOf, thingOf } from '#contract/ai/things.ts';
import { code, markdown } from '#contract/ai/writing.ts';
import { functionList } from '#contract/powerups/simulator/functions.ts';
import type { Kind } from '#service/ai/kind.ts';
import board from '#service/ai/kinds/board.ts';
import calendar from '#service/ai/kinds/calendar.ts';
import checklist from '#service/ai/kinds/checklist.ts';
import codeKind from '#service/ai/kinds/code.ts';
import gantt from '#service/ai/kinds/gantt.ts';
import graph from '#service/ai/kinds/graph.ts';
import ideas from '#service/ai/kinds/ideas.ts';
import kanban from '#service/ai/kinds/kanban.ts';
import map from '#service/ai/kinds/map.ts';
import markdownKind from '#service/ai/kinds/markdown.ts';
import mindmap from '#service/ai/kinds/mindmap.ts';
import poll from '#service/ai/kinds/poll.ts';
import regions from '#service/ai/kinds/regions.ts';
import simulation from '#service/ai/kinds/simulation.ts';
import storyboard from '#service/ai/kinds/storyboard.ts';
import strategy from '#service/ai/kinds/strategy.ts';
import swimlane from '#service/ai/kinds/swimlane.ts';
import table from '#service/ai/kinds/table.ts';
import timeline from '#service/ai/kinds/timeline.ts';
import tree from '#service/ai/kinds/tree.ts';
import wheel from '#service/ai/kinds/wheel.ts';
import { type Tool, tool } from '../ToolRegistry.ts';

// What our own AI writes, an agent may write in the same shapes. The kinds of the service make the fields of the component of it.

/** Its name, the class and the field of the answer are those of the thing. */
function fromKind(name: MadeName, description: string, kind: Kind, own: Partial<Tool> = {}): Tool {
  // The output name serves three times: after "render_" in the tool's name, with spaces as the
  // prompt, and as the key for recipes. Renaming it changes what agents call.
  const output = outputOf(name);
  const { comp, aitype = 'gencomp', field = '' } = thingOf(name);
  // This comes from the thing alone. A clientComp among the own settings changes the tool, as for
  // the document, but not what the kind is told was asked for.
  const asked = comp ?? aitype;
  // The own settings are spread after the defaults and replace them. The transform stands after
  // both, so an own one would have no effect. The class is left out entirely when the thing has
  // none.
  return tool({
    mcpToolName: `render_${output}`,
    mcpDescription: description,
    shape: kind.answers,
    clientPrompt: output.replaceAll('_', ' '),
    clientAitype: aitype,
    ...(comp && { clientComp: comp }),
    clientPromptField: 'title',
    clientDataField: field,
    recipeOutputKeys: [output],
    ...own,
    clientTransform(given) {
      // Takes the one field that the tool names as its data field out of the reply, and hands on
      // whatever else the kind made. With the field "f", a reply of { f: "x", n: 1 } gives the
      // data value "x" and the extra fields { n: 1 }. The kind starts from empty data, so nothing
      // of an earlier thing flows in.
      const { [field]: dataValue, ...extraDataFields } = kind.reply(given, { asked, data: {} });
      return { dataValue, extraDataFields };
    },
  });
}

/** Models of ours write less at once than an agent does. */
const anyLength = z.string().min(1).max(1_000_000);

/**
 * All of these take the kind's shape unchanged. The description of the simulation includes the
 * simulator's list of functions, so it keeps up when that list changes.
 */
export const planningTools: readonly Tool[] = [
  fromKind('kanban', 'Draws a Kanban board: columns with cards, each perhaps with a day on which it is due.', kanban),
  fromKind('gantt', 'Draws a Gantt chart: groups of tasks, each with its first and last day.', gantt),
  fromKind('calendar', 'Draws a calendar with events. Without a start an event takes the whole day.', calendar),
  fromKind('timeline', 'Draws a timeline: events by year, month or day.', timeline),
  fromKind('storyboard', 'Draws a storyboard: characters, and scenes with their frames, each with what one sees.', storyboard),
  fromKind(
    'simulation',
    `Draws a model of a system that runs step by step, with knobs to turn. Its formulas use ids, such as "saved * (1 + interest)", t for the step, and these functions: ${functionList}. Cards show ids; only mapregions and mappoints have places, one for each.`,
    simulation,
  ),
  fromKind('swimlane', 'Draws empty lanes, one below the other, for a process in which several take part.', swimlane),
];

/**
 * The document and the code replace the kind's shape to allow up to a million characters, and at
 * least one. extend swaps that one field and keeps the others as they are. The table stays with
 * the limits of its kind.
 */
export const writingTools: readonly Tool[] = [
  fromKind('document', 'Puts a written document on the page, from markdown: headings, lists, tables, quotes.', markdownKind, {
    clientComp: 'QZ_Document_ID',
    shape: markdown.extend({ markdown: anyLength }),
  }),
  fromKind('code', 'Puts source code on the page, in the colours of its language.', codeKind, {
    shape: code.extend({ code: anyLength }),
  }),
  fromKind('table', 'Draws a plain table of texts. For numbers and formulas take render_spreadsheet.', table),
];

/**
 * The mind map takes its prompt from "topic"; the others here keep "title".
 */
export const graphTools: readonly Tool[] = [
  fromKind('mindmap', 'Draws a mind map: a topic in the middle, its branches, and what belongs to each.', mindmap, {
    clientPromptField: 'topic',
  }),
  fromKind('graph', 'Draws topics as bubbles, as large as they are important, with what they have to do with each other.', graph),
  fromKind(
    'tree',
    'Draws a tree from its root: people and who they report to, the parts of some work, or the pages of a site. "detail" is a role, an owner or a path.',
    tree,
  ),
  fromKind('map', 'Draws a map of the world with a marker at each named place, which is looked up.', map),
  fromKind('regionmap', 'Colours countries, or the states of one, by their values or categories.', regions),
  fromKind(
    'strategymap',
    'Draws a plan on the world: markers, texts, circles with a radius in km, zones around places, and arrows along them. Places are looked up by name.',
    strategy,
  ),
];

/**
 * The poll, the ideas and the wheel are marked as online, the notes and the checklist are not. The
 * mark goes through the own settings, so the shape and the transform stay those of the kind.
 */
export const workshopTools: readonly Tool[] = [
  fromKind('notes', 'Puts sticky notes on the board, in named columns.', board),
  fromKind('checklist', 'Draws a list of tasks that people tick.', checklist),
  fromKind('poll', 'Asks a question, and people choose among its options.', poll, { isOnline: true }),
  fromKind('ideas', 'Lists ideas that people vote up.', ideas, { isOnline: true }),
  fromKind('wheel', 'Draws a wheel that is spun to pick one of its options.', wheel, { isOnline: true }),
];
