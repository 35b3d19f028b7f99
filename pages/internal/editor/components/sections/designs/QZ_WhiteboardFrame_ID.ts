/*
 * Adapts the design frame to whiteboards by overriding its defaults, margin and wording, with no
 * logic of its own.
 */
import { withProperties } from '../../base/kind.ts';
import { QZ_DesignFrame_ID } from './QZ_DesignFrame_ID.ts';

/** Holds a section of a whiteboard that the AI writes. */
export class QZ_WhiteboardFrame_ID extends withProperties(QZ_DesignFrame_ID, { esize: { width: 760, height: 506 }, text: 'Whiteboard' }) {
  override readonly kindTitle = 'Whiteboard frame';
  override readonly contentMargin = 30;
  /**
   * The toolbar reads this and leaves out the pictures switch, for new boards too.
   */
  override readonly hasPictures = false;
  protected override readonly words = { noun: 'whiteboard', hint: 'What shall the notes be about?', changeHint: 'What should change?' };
}
