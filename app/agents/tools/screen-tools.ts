/*
 * Defines the tools with which an agent draws screens, wireframes and customer journeys. Each
 * pairs a zod shape, which checks what the agent gives, with settings that say which component and
 * field receive it. Loose shapes let unnamed keys through, and the journey depends on that:
 * `withContents` looks for a cell's words under such keys before the whole is turned into text.
 */
import { z } from 'zod';
import { isRecord } from '#contract/plain-data.ts';
import { newSectionColor } from '#contract/powerups/journey.ts';
import { firstGraph, firstLevels } from '#contract/powerups/journey-steps.ts';
import { type AgentTool, defineAgentTool } from '../ToolRegistry.ts';

/** How wide a screen is, in pixels. */
export const screenWidths = { mobile: 390, tablet: 820, desktop: 1280 } as const;

/**
 * The names of the devices come from the keys of `screenWidths`, so a new width is accepted here
 * at once, but the description repeats the numbers and must be changed with it. The cast is needed
 * because `Object.keys` gives plain strings, from which `z.enum` could not tell the names.
 */
export const html = z.object({
  html: z.string().min(1).describe('A whole page with its styles. Scripts do not run'),
  title: z.string().optional(),
  device: z
    .enum(Object.keys(screenWidths) as [keyof typeof screenWidths])
    .optional()
    .describe('How wide it is drawn: 390, 820 or 1280 pixels'),
  width: z.int().min(120).max(4000).optional().describe('In pixels, in place of a device'),
});

/** A screen that is drawn from HTML. */
export const screenTool = (mcpToolName: string, own: Pick<Partial<AgentTool>, 'clientAitype' | 'clientComp'> = {}): AgentTool =>
  defineAgentTool({
    mcpToolName,
    mcpDescription:
      'Draws a screen of an application from HTML. Each text, button, field and picture becomes a thing that people can edit. Charts: <div data-chart="line" data-values=\'{"labels":["May"],"datasets":[{"label":"Oslo","data":[3]}]}\'>.',
    shape: html,
    clientAitype: 'genui',
    clientPrompt: 'wireframe',
    clientDataField: 'paintObjects',
    clientIsHtmlConversion: true,
    recipeOutputKeys: ['wireframelite'],
    ...own,
  });

/**
 * Size has a lower bound and place has none, so a widget may begin left of the screen or above it.
 */
const widget = z.looseObject({
  id: z.string().optional(),
  type: z.string().describe('A key of the catalogue'),
  x: z.number(),
  y: z.number(),
  w: z.number().min(1),
  h: z.number().min(1),
  props: z.record(z.string(), z.unknown()).optional(),
});

/**
 * `nodes` has to stay optional: the call that asks for the catalogue comes without it, and a
 * required list would refuse that call.
 */
export const wireframeTool = defineAgentTool({
  mcpToolName: 'render_wireframe',
  mcpDescription:
    'Draws one screen of widgets in its device. Call it without nodes first: that draws nothing, and answers the catalogue of widgets with their keys.',
  shape: z.object({
    nodes: z.array(widget).optional().describe('From the back to the front, in pixels of the screen'),
    title: z.string().optional(),
    device: z.enum(['phone', 'android', 'tablet', 'desktop', 'watch', 'none']).optional(),
    mode: z.enum(['light', 'dark']).optional(),
    accent: z.string().optional().describe('A colour, as "#3f7cac"'),
  }),
  clientAitype: 'gencomp',
  clientComp: 'QZ_Wireframe_ID',
  clientPrompt: 'wireframe',
  clientPromptField: 'title',
  clientDataField: 'generatedwireframe',
  recipeOutputKeys: ['wireframe'],
});

/**
 * Must stay loose: a strict or plain object would refuse or drop `text`, `copy` and `value`, and
 * `withContents` would find no words to take over.
 */
const cell = z.looseObject({
  content: z.string().optional().describe('Markup'),
  num: z.int().min(0).max(3).optional().describe('Of a graph: 0 delighted, 1 content, 2 unsure, 3 frustrated'),
});
/**
 * Defaults are filled in before the transform runs, so a section without a type is a text and
 * passes unchanged. For a graph the given keys are spread last: an agent's own `graphs` win over
 * the first levels, which are made anew for each section.
 */
const section = z
  .looseObject({
    name: z.string(),
    type: z.enum(['text', 'graph']).default('text'),
    color: z.string().default(newSectionColor),
    items: z.record(z.string(), cell).describe('By the ids of the stages'),
  })
  .transform((given) => (given.type === 'graph' ? { ...firstGraph, graphs: firstLevels(), ...given } : given));

export const journeyTool = defineAgentTool({
  mcpToolName: 'render_customer_journey',
  mcpDescription: 'Draws a customer journey: a column for each stage, and a row for each section, such as what people do, feel and need.',
  shape: z.object({
    stageName: z.string().optional().describe('The title'),
    stages: z.array(z.looseObject({ id: z.string().min(1), stage: z.string().describe('Its name') })).min(1),
    sections: z.array(section).min(1),
  }),
  clientAitype: 'gencomp',
  clientComp: 'QZ_CustomerJourney_ID',
  clientPrompt: 'customer journey',
  clientPromptField: 'stageName',
  clientDataField: 'generatedtext',
  recipeOutputKeys: ['customer_journey'],
  // The field gets one JSON text, not an object, so cells must have their `content` before this
  // point.
  clientTransform: (given) => JSON.stringify(withContents(given)),
});

/** Agents name the words of a cell in several ways; the map shows its `content`. */
function withContents<Given extends { readonly sections?: unknown }>(given: Given): Given {
  for (const section of Array.isArray(given.sections) ? given.sections : []) {
    // `Object` turns null or undefined into an empty object, so a section without items gives an
    // empty list here instead of an error.
    for (const item of Object.values(Object(Object(section).items))) {
      // Content that is there stays, even an empty text; only a missing one is filled in.
      if (!isRecord(item) || item.content !== undefined) continue;
      // The order decides: { text: null, copy: 'Waits', value: 'x' } gives 'Waits'. A number in
      // `text` ends the search too, and then nothing is written, as only a string is taken.
      const words = [item.text, item.copy, item.value].find((value) => value !== undefined && value !== null);
      if (typeof words === 'string') item.content = words;
    }
  }
  // The same object comes back, with its cells changed in place.
  return given;
}
