/*
 * Inks the bubble's outline and sets the words over it.
 */
import { words } from '../../base/kind.ts';
import { QZ_ChatBubble } from '../../notes/QZ_ChatBubble.ts';
import { pathFigure, sketch } from '../figures.ts';
import { sketchFill, twinOf } from '../twin.ts';

/** A speech bubble with a tail on one side. */
export class QZ_SketchChatBubble extends twinOf(QZ_ChatBubble, { ...sketchFill(), borderRadius: 12 }) {
  override draw() {
    // The outline and the place of the words come from one result, so the text follows the shape.
    const [path, place] = this.shape;
    return sketch(this, [pathFigure(path)], words(this, { position: 'absolute', ...place }));
  }
}
