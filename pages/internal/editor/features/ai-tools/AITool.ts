import type { IconName } from '#common/icons.ts';
import type { AIAnswer } from '#contract/ai/requests.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { ToolPanels } from './ToolPanels.ts';

/** The state that a panel keeps while the window is open. */
export interface ToolState {
  prompt: string;
  /** The number of rows, from the controls beside the prompt. */
  rows: number | undefined;
  style: string;
  includeImages: boolean;
  /** The length of the text in words. */
  textLength: number;
  /** Ends the work that goes on. */
  job: AbortController | undefined;
  /** What came and is not on the page: it shows in the place of the prompt. */
  result: unknown;
}

/** An AI tool. The panel, its checks and the cancel button are the same for all. */
export interface AITool {
  readonly title: string;
  readonly icon: IconName;
  /** What one gets, in a few words. */
  readonly hint: string;
  readonly aitype: string;
  /** The label of the field for the prompt, and what stands in it. A tool without one asks for no words. */
  readonly asks?: readonly [label: string, placeholder: string];
  readonly fieldId?: string;
  /** What the user reads who has written nothing. */
  readonly whenEmpty?: string;
  /** The prompt is a web address. */
  readonly isAddress?: boolean;
  /** The buttons that begin, each with what it chooses. The first is the main one. */
  readonly actions: readonly (readonly [label: string, choice?: string])[];
  /** What goes on then. */
  readonly busy: string;
  /** Controls between the prompt and the buttons. */
  options?(state: ToolState, panels: ToolPanels): unknown;
  /** What the user chooses or agrees to before the work begins. Nothing ends it. */
  prepare?(editor: EditorController, choice?: string): unknown;
  /** What is sent; `prepared` is what `prepare` has answered. Nothing when the user was told why not. */
  request(state: ToolState, editor: EditorController, prepared: unknown): object | undefined | Promise<object | undefined>;
  /** The same wish in the words for the assistant. */
  forAssistant?(state: ToolState, editor: EditorController): string;
  /** What an answer leaves to be shown, where it is not on the page by itself. */
  readonly result?: { read(answer: AIAnswer): unknown; view(result: never, panels: ToolPanels): unknown };
}
