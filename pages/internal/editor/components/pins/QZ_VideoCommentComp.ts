/*
 * The video counterpart among media pins: it sets only medium, labels and default colour, and
 * inherits all behaviour.
 */
import { withProperties } from '../base/kind.ts';
import { MediaPin } from './MediaPin.ts';

export { PinSettings as QZ_VideoCommentCompSettings } from './Pin.ts';

export class QZ_VideoCommentComp extends withProperties(MediaPin, { color: '#b22578' }) {
  override readonly kindTitle = 'Video comment';
  override readonly kindIcon = 'video';
  override readonly medium = 'video';
}
