/*
 * Turns window messages from the embedded pages of power-ups into calls of the host's operations,
 * and posts each result back to the page that asked. A message goes from `hear`, which finds the
 * frame that sent it, to `answer`, which checks the name, the open project, the user's role and
 * the values, and only then runs the function from the merged tables. A refusal or a thrown error
 * becomes an ordinary answer with the status `fail`, so the page is not left waiting. The map of
 * frames is only read here, and is looked through afresh for each message.
 */
import { problemText } from '#common/problems.ts';
import { isRecord } from '#contract/plain-data.ts';
import {
  type HostAnswer,
  type HostArgument,
  type HostCall,
  type HostOperation,
  type HostOperationName,
  hostOperations,
} from '#contract/powerups/host.ts';
import { roles } from '#contract/records/ProjectRecord.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import type { FramePlace, PowerupFrame } from '../PowerupFrame.ts';
import { type Asking, fail } from './asking.ts';
import { fileAnswers } from './files.ts';
import { noticeAnswers } from './notices.ts';
import { pageAnswers } from './pages.ts';
import { endPowerupPreview } from './preview.ts';
import { projectAnswers } from './project.ts';
import { valueAnswers } from './values.ts';
import { writingAnswers } from './writing.ts';

/**
 * `never[]` lets functions with quite different parameters share one table. The compiler therefore
 * checks no values at the call; the kinds in `takes` do that at run time.
 */
type Answers = { [Name in HostOperationName]: (asking: Asking, ...values: never[]) => unknown };

const answers: Answers = { ...valueAnswers, ...fileAnswers, ...projectAnswers, ...pageAnswers, ...writingAnswers, ...noticeAnswers };

/** Answers the pages of power-ups, `qz_main.powerupInterface`. Each call acts for the frame that has sent it, whichever power-up is open. */
export class PowerupInterface {
  constructor(
    private readonly editor: EditorController,
    private readonly frames: ReadonlyMap<FramePlace, PowerupFrame>,
  ) {
    // The listener goes when the editor's `lifetime` signal aborts, so nothing has to remove it.
    addEventListener('message', (event) => void this.hear(event), { signal: editor.lifetime });
  }

  /** Ends the preview of a page that a power-up has begun. */
  cleanupPowerupData(): void {
    endPowerupPreview(this.editor);
  }

  private async hear({ source, origin, data }: MessageEvent): Promise<void> {
    const call = (data as Partial<HostCall> | null)?.powerupCall;
    // One that has gone to another site is no longer the page of the power-up.
    const frame = [...this.frames.values()].find(({ element }) => element.contentWindow === source);
    // Messages of other windows arrive here as well and are dropped without an answer. The window
    // of a frame stays the same object when it navigates, so a matching `source` alone would not
    // do.
    if (!call || !frame || frame.origin !== origin) return;
    const value = await this.answer(frame, String(call.name), Array.isArray(call.values) ? call.values : []);
    // Answers can overtake each other, since operations take differently long. The id of the call
    // is sent back to tell them apart.
    frame.post({ powerupAnswer: { id: call.id, value } } satisfies HostAnswer);
  }

  private async answer(frame: PowerupFrame, name: string, values: readonly unknown[]): Promise<unknown> {
    // `Object.hasOwn` keeps inherited names such as `toString` from counting as operations.
    if (!Object.hasOwn(hostOperations, name)) return fail(`There is no operation “${name.slice(0, 100)}”.`);
    const { who, takes }: HostOperation = hostOperations[name as HostOperationName];
    const project = this.editor.projectObj;
    if (!project) return fail('No project is open.');
    if (!mayAsk(who)) return fail('The user may not do this in this project.');
    if (!takes.every((kind, index) => fits(kind, values[index]))) return fail(`“${name}” was given something else than it takes.`);
    try {
      const asking: Asking = { editor: this.editor, frame, powerup: frame.powerup, project };
      // The `await` has to stay inside the `try`: without it, a rejected promise would slip past
      // the `catch`. Values beyond those in `takes` are unchecked and are cut off here.
      return await answers[name as HostOperationName](asking, ...(values.slice(0, takes.length) as never[]));
    } catch (error) {
      return fail(problemText(error));
    }
  }
}

/**
 * A later place in `roles` ranks higher, and a user without a permission counts as a Reviewer. In
 * a public view only operations for a `visitor` pass.
 */
const mayAsk = (who: HostOperation['who']) =>
  who === 'visitor' || (!qz_main.PUBLIC && roles.indexOf(qz_main.PERMISSION ?? 'Reviewer') >= roles.indexOf(who));

const kinds: Record<string, (value: unknown) => boolean> = {
  text: (value) => typeof value === 'string',
  texts: (value) => Array.isArray(value) && value.every((each) => typeof each === 'string'),
  record: (value) => isRecord(value) && !(value instanceof Blob),
  file: (value) => value instanceof Blob,
  anything: () => true,
};

/**
 * For `text?`, undefined and null pass at once, and any other value is tested as `text`. A kind
 * that the table lacks fits nothing.
 */
const fits = (kind: HostArgument, value: unknown) =>
  kind.endsWith('?') && (value ?? undefined) === undefined ? true : kinds[kind.replace('?', '')]?.(value) === true;

declare global {
  interface QZ_Main {
    powerupInterface?: PowerupInterface;
  }
}
