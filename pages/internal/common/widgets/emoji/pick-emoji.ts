import './emoji.css';
import '@infolektuell/noto-color-emoji/index.css';
import { closePopover, openPopover } from '../popover.ts';

/** Offers all emoji beside `anchor`; the same anchor again closes them. */
export async function pickEmoji(anchor: HTMLElement, take: (emoji: string) => unknown): Promise<void> {
  const [{ Picker }, { default: dataSource }] = await Promise.all([
    import('emoji-picker-element'),
    import('emoji-picker-element-data/en/emojibase/data.json?url'),
  ]);
  // The font is our own, so nothing needs to be found out about the system's.
  const picker = new Picker({ dataSource, emojiVersion: 15 });
  const element = Object.assign(document.createElement('div'), { className: 'qz-popover qz-emoji' });
  picker.addEventListener('emoji-click', ({ detail: { unicode = '' } }) => {
    closePopover(anchor);
    take(unicode);
  });
  element.append(picker);
  openPopover(anchor, element);
}
