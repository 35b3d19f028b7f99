import { QZ_Main } from '../../editor/main/QZ_Main.ts';
import { whiteboard } from './whiteboard.ts';

/** The main object of a whiteboard window. */
export class BoardMain extends QZ_Main {
  readonly IDEAMODE = true;

  constructor() {
    super(whiteboard);
  }
}
