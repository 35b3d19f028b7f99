import { placeNotice } from '#common/widgets/notice.ts';

/** The card with the news lies level with the tool pill, and above it where the two would meet. */
export function placeNews(): void {
  const card = document.getElementById('qzWhatsNew');
  const { left = innerWidth } = document.querySelector('#qzBoardToolbar, #qzWireQuickLauncher')?.getBoundingClientRect() ?? {};
  card?.classList.toggle('qzWhatsNewAside', card.getBoundingClientRect().right + 8 > left);
  placeNotice();
}
