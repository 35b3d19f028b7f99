import './revisions.css';
import { withOperations } from '#common/with-operations.ts';
import { keepingOperations } from './keeping.ts';
import { panelOperations } from './panel.ts';
import { RevisionState } from './RevisionState.ts';
import { usingOperations } from './using.ts';

/** The history of the open page, `qz_main.revisionController`. */
export class RevisionController extends withOperations(RevisionState, keepingOperations, usingOperations, panelOperations) {}

declare global {
  interface QZ_Main {
    revisionController?: RevisionController;
  }
}
