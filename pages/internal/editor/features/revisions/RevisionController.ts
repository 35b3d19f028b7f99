/*
 * Builds one controller class from the shared state and three groups of operations. Each group is
 * typed against the whole class, so the panel can call addRevision from the keeping group.
 */
import './revisions.css';
import { withOperations } from '#common/with-operations.ts';
import { keepingOperations } from './keeping.ts';
import { revisionPanelOperations } from './panel.ts';
import { RevisionState } from './RevisionState.ts';
import { usingOperations } from './using.ts';

/** The history of the open page, `qz_main.revisionController`. */
export class RevisionController extends withOperations(RevisionState, keepingOperations, usingOperations, revisionPanelOperations) {}

declare global {
  interface QZ_Main {
    revisionController?: RevisionController;
  }
}
