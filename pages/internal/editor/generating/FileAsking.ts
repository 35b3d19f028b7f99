import { withOperations } from '#common/with-operations.ts';
import type { AICreditsAnswer } from '#contract/ai/requests.ts';
import type { EditorController } from '../canvas/EditorController.ts';
import { askingOperations, type Join, type WaitingRequest } from './asking.ts';

/** What asking the AI needs of a room, where there is none. */
class FileState {
  readonly socket = null;
  readonly sessionID = '';
  readonly isInRoom = false;
  readonly asked = new Map<string, WaitingRequest>();
  readonly joins: Join[] = [];
  aiCredits: AICreditsAnswer | null = null;

  constructor(readonly editor: EditorController) {}

  /** Nobody hears it. */
  send(): void {}

  /** Resolves at once: there is no room to wait for. */
  async firstJoin(): Promise<void> {}
}

/** Asks the AI about a file of this machine: only the user's own agent answers. */
export class FileAsking extends withOperations(FileState, askingOperations) {}
