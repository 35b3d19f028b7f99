/*
 * Names a plain thread pin, which keeps the default colour of `Pin`.
 */
import { ThreadPin } from './ThreadPin.ts';

export { PinSettings as QZ_CommentCompSettings } from './Pin.ts';

export class QZ_CommentComp extends ThreadPin {
  override readonly kindTitle = 'Comment';
  override readonly kindIcon = 'message-dots';
}
