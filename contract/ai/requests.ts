import { z } from 'zod';
import { flag, id, longText, text } from '../shapes.ts';

/** A brand kit that the user has applied. Its logos come beside it as pictures of the project: `brandLogoUrl`, `…Id`, `…W` and `…H`. */
export const appliedBrand = z.object({
  id: text,
  name: text,
  instructions: longText,
  /** What it is made of, for the user's own agent, which cannot look it up. */
  look: z
    .object({
      colors: z.array(z.object({ name: text, hex: text })).max(100),
      headingFont: text,
      bodyFont: text,
      notes: longText,
    })
    .optional(),
});

const data = z.looseObject({
  /** Names the request: its answer and its cancel carry it too. */
  reqid: text,
  /** Empty for what is made of a picture alone. */
  prompt: longText.default(''),
  /** The user's own words, where the prompt has more. */
  userPrompt: longText.optional(),
  /** What the component holds that is to be changed, or made into another one. */
  present: z.json().optional(),
  /** What a skill asks for besides. */
  instructions: longText.optional(),
  brandKit: appliedBrand.optional(),
  /** What the request is about, from a connected app or a file: never a wish of the user. */
  content: longText.optional(),
  /** The address of the picture that is to be changed, or made into something else. */
  imageurl: longText.optional(),
  /** The user's choice among the models that write, and among those that draw. */
  modeltype: text.optional(),
  imagemodeltype: text.optional(),
});

export type RequestData = z.output<typeof data>;

/** A window of another version names no request, and a picture may say all. */
const anyData = data.partial({ reqid: true, prompt: true });

/** Asks for the content of a component, by its class. */
export const componentRequest = z.object({ comptype: text, compid: text.optional(), data: anyData });

/** Asks for anything else, by its name. */
export const toolRequest = z.object({ aitype: text, data: anyData });

/** Asks for a document. `aitext` says what is wanted, or has it as its `prompt`. */
export const documentRequest = z.object({
  compid: text.optional(),
  data: z.object({ aitext: z.union([longText, z.looseObject({ prompt: longText })]), usepromptimages: flag.optional() }),
});

/** A request for the code of a file, with what it is to be made from. */
export const codeRequest = z.object({ fileid: id, data });

/** The answer to a request, or why there is none. It goes only to the window that asked, under the `cmd` of the request. */
export interface AIAnswer {
  cmd: string;
  reqid: string;
  error?: string;
  /** The controller that brings the answer onto the page. Without it, whoever asked does. */
  aitype?: string;
  /** The component that it is for, where the request had no name. */
  compid?: string;
  /** The class of the component that is to be made. */
  comp?: string;
  charts?: boolean;
  /** The device that a screen is for. */
  apptype?: unknown;
  /** The fields that the component reads. A `problem` among them says what the answer lacks. */
  data?: Record<string, unknown>;
}

/** Asks which models there are. */
export const modelsRequest = z.object({ data: z.looseObject({ reqid: text }) });

/** The models of each kind, by the field of a request that names the user's choice. */
export type OfferedModels = Record<'modeltype' | 'imagemodeltype' | 'audiomodeltype' | 'videomodeltype' | 'threeDmodeltype', string[]>;

/** Answers `getaicredits`. Where answers are not counted the total is 0, and there is always one left. */
export interface AICreditsAnswer {
  totalCredits: number;
  availableCredits: number;
  /** When a window asks: all that the AI can write, by classes of components and by `aitype`. */
  writes?: readonly string[];
}
