import type { EditorController } from './EditorController.ts';
import type { EditorState } from './EditorState.ts';

/**
 * The controller for the code that runs it, which may write its fields. All other code is handed an `EditorController`, whose fields are there
 * to read, and calls an operation that says what happens.
 */
export type WritableEditor = EditorController & EditorState;
