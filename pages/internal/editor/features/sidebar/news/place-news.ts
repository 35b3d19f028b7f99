/** The card with the news lies level with the tool pill, and above it where the two would meet. */
export function placeNews(): void {
  const card = document.getElementById('qzWhatsNew');
  const pill = document.getElementById('qzBoardToolbar');
  if (card && pill) card.classList.toggle('qzWhatsNewAside', card.getBoundingClientRect().right + 8 > pill.getBoundingClientRect().left);
}
