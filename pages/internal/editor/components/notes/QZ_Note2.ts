/*
 * Draws text on note paper that grows with it, if wanted with the author's name at the foot. The
 * name is taken from the session in prepare and kept as a property, so drawing does not depend on
 * who is logged in. When the note grows, makeRoom passes its former box on to the page.
 */
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { Box } from '#common/utils/geometry.ts';
import type { PlacedByHand } from '../../canvas/input/drawing.ts';
import type { TextComponent } from '../../canvas/text-editing/TextEditor.ts';
import { alignedText, customCSS, font, html, inlineStyle, QZ_Component, shadow, withProperties } from '../base/kind.ts';
import { followGrowth } from '../sections/make-room.ts';
import { notePaper, paperEdge, paperFill } from './paper.ts';

export { NotePanel as QZ_Note2Settings, NoteToolbar as QZ_Note2QuickSettings } from './note-panels.ts';

const own = { lineHeight: 1.3, textPadding: 16, fold: false, showAuthor: false, authorName: '', esize: { width: 180, height: 180 } };
const lift = shadow({ shadowType: 'custom::0::1::3::0::#000000::0.2' });

/** A sticky note. */
export class QZ_Note2
  extends withProperties(QZ_Component, paperFill(), lift, paperEdge(), alignedText({ fontSize: 18 }), own, customCSS())
  implements PlacedByHand, Pick<TextComponent, 'makeRoom'>
{
  override readonly hasThemes = true;
  override readonly growsWithText = true;
  override readonly isSheet = true;
  readonly isHeldByMiddle = true;

  override prepare(): void {
    const { firstName, lastName } = QZ_UserSession.getUser();
    // Trimming leaves no stray blank when one of the names is empty.
    this.authorName = `${firstName} ${lastName}`.trim();
  }

  makeRoom(before: Readonly<Box>): void {
    // A note that is on no page or is turned moves nothing.
    if (this.onPage && !this.angle) followGrowth(this.onPage, this, before);
  }

  override draw() {
    const { textPadding: inset, showAuthor, authorName } = this;
    // The signature needs 16 pixels more at the foot, so a padding of 16 becomes 32 there and the
    // text ends above the name.
    const sheet = { padding: `${inset}px ${inset}px ${inset + (showAuthor ? 16 : 0)}px` };
    // The signature follows the font of the note, but has a fixed size and weight; a long name
    // ends in an ellipsis.
    const signature = inlineStyle(font.css(this), {
      position: 'absolute',
      inset: `auto 28px 8px ${inset}px`,
      overflow: 'hidden',
      whiteSpace: 'nowrap',
      textOverflow: 'ellipsis',
      fontSize: '12px',
      fontWeight: 'normal',
      textDecoration: 'none',
      textAlign: 'start',
      opacity: 0.65,
    });
    return [notePaper(this, this.fold, sheet), showAuthor ? html`<div style=${signature}>${authorName}</div>` : ''];
  }
}
