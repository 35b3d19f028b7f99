/*
 * Defines the tool with which an agent makes a video, as shapes that nest: a video holds scenes, a
 * scene holds elements, and each of these may move. The effects that are allowed come from the
 * lists in `ANIM`, so the tool accepts what the contract names. The shapes of scenes, elements and
 * motions are loose and keep keys that they do not name.
 */
import { z } from 'zod';
import { ANIM } from '#contract/powerups/design/scenes.ts';
import { defineAgentTool } from '../ToolRegistry.ts';

/**
 * Serves twice: the keys are the types that an element may have, and the texts tell the agent
 * which further keys each type takes. Those further keys are described but not checked.
 */
const elements = {
  text: '"text", "size", "color", "font", "weight", "align"',
  shape: '"shape" ("rect", "ellipse", "star"), "fill", "radius"',
  image: '"src", its address',
  icon: '"icon", its name, and "color"',
  line: '"color" and "sw", its width',
  chart: '"kind" ("bar", "column", "area", "donut") and "data", a list of { label, value }',
  table: '"rows", a list of lists of texts, the first its head unless "header" is false',
  qr: '"data", the address that the code leads to',
  map: '"focus", the countries that it shows, and "regions", those that it marks, a list of { id, value }; countries by two letters, as "DE"',
  clip: '"src", the address of a recording; a scene plays one',
} as const;

/**
 * The type parameter keeps the literal names of the list, so each use accepts its own effects
 * alone.
 */
const motion = <Names extends readonly [string, ...string[]]>(names: Names) =>
  z.looseObject({ fx: z.enum(names), dur: z.number().optional().describe('In seconds') });

/**
 * Each entry becomes "key: text", and the entries are joined by semicolons into one description,
 * as in `image: "src", its address; icon: "icon", its name, and "color"`.
 */
const element = z.looseObject({
  type: z.enum(Object.keys(elements) as [keyof typeof elements]).describe(
    Object.entries(elements)
      .map((entry) => entry.join(': '))
      .join('; '),
  ),
  x: z.number(),
  y: z.number(),
  w: z.number().min(1),
  h: z.number().min(1),
  anim: z
    .looseObject({
      in: motion(ANIM.enter)
        .extend({ at: z.number().optional().describe('Seconds after the scene begins') })
        .optional(),
      emph: motion(ANIM.emph).optional(),
      out: motion(ANIM.exit).optional(),
    })
    .optional()
    .describe('How it comes, what it does while it is there, and how it goes'),
});

/**
 * A scene needs at least one element. The order of `els` is the order of drawing, so a ground that
 * covers the scene belongs first.
 */
const scene = z.looseObject({
  els: z.array(element).min(1).describe('What it shows, the lowest first'),
  bg: z.string().optional().describe('The colour of its ground, as "#14213d"'),
  dur: z.number().min(0.5).max(120).optional().describe('How many seconds it plays'),
  say: z.string().max(600).optional().describe('What the narrator says'),
  trans: motion(ANIM.trans).optional().describe('How it follows the scene before it'),
});

/** An agent says where each thing stands and how it moves; all else is tidied when it arrives. */
export const videoTool = defineAgentTool({
  mcpToolName: 'render_video',
  mcpDescription:
    'Makes a video of scenes that people can go on editing. You get pictures of it: look at them, and make it anew where something is wrong.',
  shape: z.object({
    title: z.string().optional(),
    w: z.int().min(100).max(4000).default(1920).describe('Of all scenes, in pixels; 1080 × 1920 is upright'),
    h: z.int().min(100).max(4000).default(1080),
    music: z.string().max(300).optional().describe('What its music is like'),
    scenes: z.array(scene).min(1).max(50),
  }),
  clientAitype: 'gencomp',
  clientComp: 'QZ_VideoMaker_ID',
  clientPrompt: 'video',
  clientPromptField: 'title',
  clientDataField: 'generateddesign',
  recipeOutputKeys: ['video'],
});
