import type { Box } from '#common/utils/geometry.ts';
import type { AnswerOf, FieldsOf } from '#contract/powerups/document.ts';
import type { SceneEdits } from './Scene.ts';

/** The component around a stage, as far as the stage uses it. */
export interface Work<Document> {
  /** The document as it is stored now. It is not to be changed. */
  readonly document: Document;
  /** A copy to change. */
  draft(): Document;
  /** Does one of the changes to what is stored then, as one undo step. Nothing happens where the user may change nothing. */
  change<Table extends object = SceneEdits<Document>, Name extends keyof Table & string = keyof Table & string>(
    name: Name,
    ...fields: FieldsOf<Table[Name]>
  ): AnswerOf<Table[Name]> | undefined;
  /** Shows what a change would do, until the next one. What others do meanwhile shows too. Without a name it ends. */
  preview?(name?: string, fields?: object): void;
  /** What is done through the answer, one after the other, is one undo step, though each part of it is sent at once. */
  oneStep?(): (edit: () => void) => void;
  /** Why the user can change nothing any more. */
  readonly obstacle?: string | undefined;
  /** Pictures lie with their project: lets others have those that a copy shows. */
  handOver?(copies: unknown): void;
  /** A copy from elsewhere, once its pictures are here; nothing where it shows none. */
  takeOver?(copies: unknown): Promise<unknown> | undefined;
  /** What of the window shows the canvas, in screen pixels. */
  readonly room: Readonly<Box>;
  /** The user steps out of the component. */
  leave(): void;
}
