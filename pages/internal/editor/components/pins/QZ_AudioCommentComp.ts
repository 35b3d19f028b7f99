/*
 * Gives a media pin its audio medium, title, icon and default colour; its thread and deletion come
 * from `MediaPin`.
 */
import { withProperties } from '../base/kind.ts';
import { MediaPin } from './MediaPin.ts';

export { PinSettings as QZ_AudioCommentCompSettings } from './Pin.ts';

export class QZ_AudioCommentComp extends withProperties(MediaPin, { color: '#7a41af' }) {
  override readonly kindTitle = 'Voice comment';
  override readonly kindIcon = 'microphone';
  override readonly medium = 'audio';
}
