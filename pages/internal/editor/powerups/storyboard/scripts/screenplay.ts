/*
 * Turns the parts of a screenplay, in their order, into frames. One pass gathers actions and
 * speeches under the latest heading and builds a frame whenever the mode calls for a new one. The
 * caller supplies the function that writes out a speech. Transitions pass through without leaving
 * anything.
 */
import type { FrameMode, ImportFrame } from './script.ts';

export interface SceneHeading {
  readonly type: 'heading';
  readonly text: string;
  readonly sceneNumber: string | null;
}

export interface Speech {
  readonly type: 'dialogue';
  readonly character: string;
  /** A note behind the name, such as "(V.O.)". */
  readonly extension?: string;
  readonly dialogue: string;
  /** How it is said, without parentheses. */
  readonly parentheticals: readonly string[];
  /** The speech is said at the same time as the one before. */
  readonly isDual?: boolean;
}

export type Token = SceneHeading | Speech | { readonly type: 'action' | 'transition'; readonly text: string };

/** How a speech stands in the text of a frame. */
type WriteSpeech = (speech: Speech) => string;

export function tokensToFrames(tokens: readonly Token[], write: WriteSpeech, mode: FrameMode = 'scene'): ImportFrame[] {
  const frames: ImportFrame[] = [];
  let scene: SceneHeading | undefined;
  let [actions, speeches]: [string[], Speech[]] = [[], []];
  // Set by a heading until its first frame is made, so that a scene in which nothing happens still
  // gets one.
  let isBareScene = false;
  const close = () => {
    if (isBareScene || actions.length > 0 || speeches.length > 0)
      frames.push(buildFrame(scene, actions, speeches, frames.length + 1, write));
    [actions, speeches, isBareScene] = [[], [], false];
  };
  for (const token of tokens) {
    if (token.type === 'heading') {
      close();
      [scene, isBareScene] = [token, true];
    } else if (token.type === 'action') {
      // A heading alone does not count here, so the first action joins it. In the action mode,
      // speeches stay with the action before them.
      if (mode === 'action' ? actions.length + speeches.length > 0 : mode === 'dialogue' && speeches.length > 0) close();
      actions.push(token.text);
    } else if (token.type === 'dialogue') {
      if (mode === 'dialogue' && speeches.length > 0) close();
      speeches.push(token);
    }
  }
  close();
  return frames;
}

export function buildFrame(
  scene: SceneHeading | undefined,
  actions: readonly string[],
  speeches: readonly Speech[],
  sequence: number,
  write: WriteSpeech,
): ImportFrame {
  const [first] = speeches;
  // In the description all actions stand before all speeches, whatever their order was: "Rain.", a
  // speech, "She runs." becomes "Rain.", "She runs.", the speech.
  const action = actions.join('\n\n');
  return {
    id: null,
    sequence,
    title: scene?.text ?? '',
    type: 'scene',
    sceneNumber: scene?.sceneNumber ?? null,
    action,
    description: [...(action ? [action] : []), ...speeches.map(write)].join('\n\n').trim(),
    character: first?.character ?? null,
    dialogue: first?.dialogue ?? null,
  };
}
