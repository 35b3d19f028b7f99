import { announce } from '#common/widgets/announce.ts';
import type { QZ_StoryBoard_ID } from './QZ_StoryBoard_ID.ts';

interface Card {
  readonly id: string;
  readonly open: () => void;
  /** Moves the card to the place before the first of these that is still there. */
  readonly move: (before: readonly string[]) => void;
}

/** Enter opens a card, the arrows lead to another one, and with Alt they move it. */
export function pressCard(storyboard: QZ_StoryBoard_ID, event: KeyboardEvent, { id, open, move }: Card): void {
  const card = event.currentTarget as HTMLElement;
  if (event.target !== card) return;
  const cards = Array.from(card.parentElement?.querySelectorAll<HTMLElement>('.storyboard-card:not([hidden])') ?? []);
  const at = cards.indexOf(card);
  const across = cards.filter((each) => each.offsetTop === cards[0]?.offsetTop).length;
  const step = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -across, ArrowDown: across }[event.key];
  if (step === undefined && event.key !== 'Enter' && event.key !== ' ') return;
  event.preventDefault();
  event.stopPropagation();
  const target = step === undefined ? undefined : cards[at + step];
  if (step === undefined) open();
  else if (!event.altKey) target?.focus();
  else if (target && !storyboard.isReadonly) {
    const others = cards.filter((each) => each !== card).map((each) => each.dataset.id ?? '');
    move(others.slice(at + step));
    storyboard.redrawNow();
    announce(`Moved to ${at + step + 1} of ${cards.length}`);
    storyboard.elementOf(id)?.focus();
  }
}
