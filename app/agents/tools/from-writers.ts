/*
 * Turns writers of the service into tools that an agent can call. `fromWriter` joins two sources:
 * `outputOf` and `thingOf` tell from a name how the tool is called and which component and field
 * its answer fills, while the writer brings the accepted shape and makes the reply. The exported
 * lists are built once, when the module loads; the writer's `reply` runs later, when
 * `clientTransform` gets what an agent has given. A tool that differs from its thing passes its
 * own settings, which replace the derived ones.
 */
import { type MadeName, outputOf, thingOf } from '#contract/ai/things.ts';
import { functionList } from '#contract/powerups/simulator/functions.ts';
import type { ContentWriter } from '#service/ai/writer.ts';
import board from '#service/ai/writers/board.ts';
import calendar from '#service/ai/writers/calendar.ts';
import checklist from '#service/ai/writers/checklist.ts';
import codeWriter from '#service/ai/writers/code.ts';
import gantt from '#service/ai/writers/gantt.ts';
import graph from '#service/ai/writers/graph.ts';
import ideas from '#service/ai/writers/ideas.ts';
import kanban from '#service/ai/writers/kanban.ts';
import map from '#service/ai/writers/map.ts';
import markdownWriter from '#service/ai/writers/markdown.ts';
import mindmap from '#service/ai/writers/mindmap.ts';
import poll from '#service/ai/writers/poll.ts';
import regions from '#service/ai/writers/regions.ts';
import simulation from '#service/ai/writers/simulation.ts';
import storyboard from '#service/ai/writers/storyboard.ts';
import strategy from '#service/ai/writers/strategy.ts';
import swimlane from '#service/ai/writers/swimlane.ts';
import table from '#service/ai/writers/table.ts';
import timeline from '#service/ai/writers/timeline.ts';
import tree from '#service/ai/writers/tree.ts';
import wheel from '#service/ai/writers/wheel.ts';
import { type AgentTool, defineAgentTool } from '../ToolRegistry.ts';

// What our own AI writes, an agent may write in the same shapes. The writers of the service make the fields of the component of it.

/** Makes a tool of a writer of the service. The name, the class and the field of the answer are those of the thing that it writes. */
function fromWriter(name: MadeName, description: string, writer: ContentWriter, own: Partial<AgentTool> = {}): AgentTool {
  // One word serves three ends: the tool's name, the recipe key and, with spaces for underscores,
  // the prompt. An output `a_b` would give `render_a_b`, `a_b` and `a b`.
  const output = outputOf(name);
  const { comp, aitype = 'gencomp', field = '' } = thingOf(name);
  // The writer is told the component where there is one and the general type otherwise, so a thing
  // with neither asks for `gencomp`.
  const asked = comp ?? aitype;
  // Order matters in this object: `own` is spread after the derived settings and so wins over
  // them, but `clientTransform` comes after `own` and cannot be replaced by it. Without a `comp`,
  // `clientComp` is left out altogether instead of being set to undefined.
  return defineAgentTool({
    mcpToolName: `render_${output}`,
    mcpDescription: description,
    shape: writer.answers,
    clientPrompt: output.replaceAll('_', ' '),
    clientAitype: aitype,
    ...(comp && { clientComp: comp }),
    clientPromptField: 'title',
    clientDataField: field,
    recipeOutputKeys: [output],
    ...own,
    clientTransform(given) {
      // Splits the reply in two: the thing's field becomes the data value, and what is left
      // travels beside it. With the field `x`, a reply { title: 'A', x: [1] } gives [1] as
      // `dataValue` and { title: 'A' } as `extraDataFields`.
      const { [field]: dataValue, ...extraDataFields } = writer.reply(given, { asked, data: {} });
      return { dataValue, extraDataFields };
    },
  });
}

/**
 * The description of the simulation takes in `functionList` when the module loads, so the
 * functions that an agent reads of are those of the contract, with no second list to keep in step.
 */
export const planningTools: readonly AgentTool[] = [
  fromWriter('kanban', 'Draws a Kanban board: columns with cards, each perhaps with a day on which it is due.', kanban),
  fromWriter('gantt', 'Draws a Gantt chart: groups of tasks, each with its first and last day.', gantt),
  fromWriter('calendar', 'Draws a calendar with events. Without a start an event takes the whole day.', calendar),
  fromWriter('timeline', 'Draws a timeline: events by year, month or day.', timeline),
  fromWriter('storyboard', 'Draws a storyboard: characters, and scenes with their frames, each with what one sees.', storyboard),
  fromWriter(
    'simulation',
    `Draws a model of a system that runs step by step, with knobs to turn. Its formulas use ids, such as "saved * (1 + interest)", t for the step, and these functions: ${functionList}. Cards show ids; only mapregions and mappoints have places, one for each.`,
    simulation,
  ),
  fromWriter('swimlane', 'Draws empty lanes, one below the other, for a process in which several take part.', swimlane),
];

/**
 * The component given here for the document reaches the client settings alone: `fromWriter` takes
 * `asked` from `thingOf`, so the writer does not hear of it.
 */
export const writerTools: readonly AgentTool[] = [
  fromWriter('document', 'Puts a written document on the page, from markdown: headings, lists, tables, quotes.', markdownWriter, {
    clientComp: 'QZ_Document_ID',
  }),
  fromWriter('code', 'Puts source code on the page, in the colours of its language.', codeWriter),
  fromWriter('table', 'Draws a plain table of texts. For numbers and formulas take render_spreadsheet.', table),
];

/**
 * The mind map has its prompt in `topic`, so it replaces the usual `title`; the other tools here
 * keep that.
 */
export const graphTools: readonly AgentTool[] = [
  fromWriter('mindmap', 'Draws a mind map: a topic in the middle, its branches, and what belongs to each.', mindmap, {
    clientPromptField: 'topic',
  }),
  fromWriter('graph', 'Draws topics as bubbles, as large as they are important, with what they have to do with each other.', graph),
  fromWriter(
    'tree',
    'Draws a tree from its root: people and who they report to, the parts of some work, or the pages of a site. "detail" is a role, an owner or a path.',
    tree,
  ),
  fromWriter('map', 'Draws a map of the world with a marker at each named place, which is looked up.', map),
  fromWriter('regionmap', 'Colours countries, or the states of one, by their values or categories.', regions),
  fromWriter(
    'strategymap',
    'Draws a plan on the world: markers, texts, circles with a radius in km, zones around places, and arrows along them. Places are looked up by name.',
    strategy,
  ),
];

/**
 * `isOnline` is set tool by tool: the poll, the ideas and the wheel ask for it, the notes and the
 * checklist leave it unset.
 */
export const workshopTools: readonly AgentTool[] = [
  fromWriter('notes', 'Puts sticky notes on the board, in named columns.', board),
  fromWriter('checklist', 'Draws a list of tasks that people tick.', checklist),
  fromWriter('poll', 'Asks a question, and people choose among its options.', poll, { isOnline: true }),
  fromWriter('ideas', 'Lists ideas that people vote up.', ideas, { isOnline: true }),
  fromWriter('wheel', 'Draws a wheel that is spun to pick one of its options.', wheel, { isOnline: true }),
];
