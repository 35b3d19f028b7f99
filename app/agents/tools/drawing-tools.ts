/*
 * Defines the tools for diagrams, whose places are found by a layout, and for frames and boards,
 * where the agent places each thing itself. Diagrams share one builder that takes the names and
 * the field from the contract and passes the arguments on as JSON. Frames and the board share one
 * shape, which takes a list of things or an object around it, and layoutIn brings both to what is
 * sent.
 */
import { z } from 'zod';
import { type MadeName, outputOf, thingOf } from '#contract/ai/things.ts';
import { cloudPacks } from '#contract/diagram.ts';
import { isRecord } from '#contract/plain-data.ts';
import { type AgentTool, type Arguments, defineAgentTool, type Transformed } from '../ToolRegistry.ts';

/**
 * The number 0 is a valid key, an empty text is not. A test for truth would lose the first node of
 * an agent that counts from 0.
 */
const key = z.union([z.string().min(1), z.number()]);

/**
 * Loose, so fields that are not named here reach the diagram instead of being cut off.
 */
const node = z.looseObject({ key, text: z.string() });
const link = z.looseObject({ from: key, to: key, text: z.string().optional().describe('What stands beside the arrow') });
const title = z.string().optional();

/** Tells the agent that it need not place anything: the layout follows from the links. */
const placed = 'Our layout finds the places.';

/**
 * Leave out diagramType where the agent picks it, as for the architecture, whose own shape asks
 * for the provider.
 */
function diagram(name: MadeName, description: string, shape: z.ZodType<Arguments>, diagramType?: string): AgentTool {
  const output = outputOf(name);
  const { aitype = '', field = '' } = thingOf(name);
  return defineAgentTool({
    mcpToolName: `render_${output}`,
    mcpDescription: `${description} ${placed}`,
    shape,
    clientAitype: aitype,
    clientPrompt: output.replaceAll('_', ' '),
    clientPromptField: 'title',
    clientDataField: field,
    recipeOutputKeys: [output],
    // The fixed type is spread last and so wins over one in the arguments. Without a fixed type
    // the arguments go out as they are.
    clientTransform: (given) => JSON.stringify(diagramType ? { ...given, diagramType } : given),
  });
}

/**
 * Each needs at least one node. An empty list of links is accepted, except for the sequence, which
 * consists of its messages.
 */
export const diagramTools: readonly AgentTool[] = [
  diagram(
    'flowchart',
    'Draws a flowchart of steps. One that several links leave is a question, and each of these links says an answer.',
    z.object({ title, nodeDataArray: z.array(node).min(1), linkDataArray: z.array(link) }),
    'flowchart',
  ),
  diagram(
    'architecture',
    'Draws the architecture of a system, with the symbols of its provider. A node with "isGroup" is a region or a network that holds those which name it as their "group".',
    z.object({
      title,
      diagramType: z.enum(['cloud', ...Object.keys(cloudPacks)]).describe('The provider, or "cloud" for none'),
      nodeDataArray: z.array(node.extend({ isGroup: z.boolean().optional(), group: key.optional() })).min(1),
      linkDataArray: z.array(link),
    }),
  ),
  diagram(
    'database',
    'Draws the tables of a database. A link leads from a table to the one that its column, the text of the link, refers to.',
    z.object({
      title,
      nodeDataArray: z.array(node.extend({ columns: z.array(z.object({ name: z.string(), type: z.string() })).min(1) })).min(1),
      linkDataArray: z.array(link),
    }),
    'database',
  ),
  diagram(
    'sequence',
    'Draws who tells whom what, from the first message to the last. The nodes are those who take part.',
    z.object({
      title,
      nodeDataArray: z.array(node).min(1),
      linkDataArray: z
        .array(link.extend({ isAnswer: z.boolean().optional().describe('It answers an earlier message') }))
        .min(1, 'No link leads from one of the nodes to another.'),
    }),
    'sequence',
  ),
];

/**
 * The keys are the types that the shape accepts, and the words describe them to the agent. Both
 * are made from this one object, so a new entry needs no second change.
 */
const kinds = {
  QZ_Text: 'words',
  QZ_Note2: 'a sticky note',
  QZ_Rectangle2: 'a box',
  QZ_Ellipse2: 'an ellipse',
  QZ_Rhombus: 'a rhombus',
  QZ_Triangle2: 'a triangle',
  QZ_Button2: 'a button',
  QZ_TextInput2: 'a text field',
  QZ_CheckBox2: 'a check box',
  QZ_ImageComp: 'a picture, at the address "iid"',
  QZ_ConnectorPath: 'an arrow, with "from" and "to"',
} as const;

const joint = z.object({ id: z.string() }).optional();
const colours = z.array(z.string()).optional();
/**
 * Loose for the sake of fields such as "iid", which the text about pictures names but the shape
 * does not list. Width and height start at 1, while x and y may be negative.
 */
const component = z.looseObject({
  t: z.enum(Object.keys(kinds) as [keyof typeof kinds]).describe(
    Object.entries(kinds)
      .map((entry) => entry.join(': '))
      .join('; '),
  ),
  id: z.string().optional().describe('By which arrows name it'),
  x: z.number(),
  y: z.number(),
  w: z.number().min(1),
  h: z.number().min(1),
  text: z.string().optional().describe('Markup: write &lt; for <'),
  fontSize: z.number().optional(),
  fontColor: z.string().optional(),
  fc: colours.describe('The colour that fills it, as ["#fdf1b8"]'),
  bc: colours.describe('The colour of its edge'),
  from: joint,
  to: joint,
});
const components = z.array(component).min(1);
/**
 * The object around the list is not loose: besides "title" and "c" its fields are dropped. The
 * things in the list keep theirs.
 */
const layout = z.object({
  title,
  components: z.union([components, z.object({ title, c: components })]).describe('What is drawn, the lowest first'),
});
type Layout = z.output<typeof layout>;

/** The layout among the arguments; if `components` is the list itself, these are the layout. */
const layoutIn = (given: Layout): Arguments => (isRecord(given.components) ? { ...given.components } : given);

const flags = { isCompressed: true, initoffset: true };

const frame = (output: string, aitype: string, description: string): AgentTool =>
  defineAgentTool({
    mcpToolName: `render_${output}`,
    mcpDescription: description,
    shape: layout,
    clientAitype: aitype,
    clientPrompt: output.replaceAll('_', ' '),
    clientPromptField: 'title',
    clientDataField: 'generatedui',
    recipeOutputKeys: [output],
    // A title inside the layout wins, and the one of the arguments fills in when there is none. {
    // title: "Plan", components: { c } } is sent as { c, title: "Plan" }, but a layout titled
    // "Own" stays "Own". A bare list needs no such step, since the arguments themselves are then
    // the layout. The container flag sets a frame apart from the board.
    clientTransform(given): Transformed {
      const drawn = layoutIn(given);
      return {
        dataValue: JSON.stringify(drawn.title || !given.title ? drawn : { ...drawn, title: given.title }),
        extraDataFields: { ...flags, container: true },
      };
    },
  });

export const layoutTools: readonly AgentTool[] = [
  defineAgentTool({
    mcpToolName: 'render_board',
    mcpDescription: 'Puts loose things on the board, where you say. All of it goes to free room, and can be edited one by one.',
    shape: layout,
    clientAitype: 'genwhiteboard',
    clientPrompt: 'board',
    clientPromptField: 'title',
    clientDataField: 'generatedui',
    recipeOutputKeys: ['board'],
    // Unlike in a frame, the outer title is not copied into a layout that comes as an object; it
    // serves as the prompt. The same text goes out as the data value and once more among the extra
    // fields.
    clientTransform(given): Transformed {
      const dataValue = JSON.stringify(layoutIn(given));
      return { dataValue, extraDataFields: { ...flags, generatedui: dataValue } };
    },
  }),
  frame('whiteboard_frame', 'genwhiteboard', 'Draws a titled frame that holds notes, shapes and arrows, and moves them along.'),
  frame('design_frame', 'gendesigner2', 'Draws a titled frame that holds a design: a poster, a slide, a card.'),
  frame('mood_board', 'genmoodboard', 'Draws a titled frame that holds pictures, colours and words which give a mood.'),
];
