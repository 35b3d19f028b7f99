interface Drawn {
  renderNow(): void;
}

const waiting = new Set<Drawn>();

/** Redraws in the next frame, once for however many requests. */
export function renderSoon(drawn: Drawn): void {
  if (waiting.size === 0) requestAnimationFrame(renderWaiting);
  waiting.add(drawn);
}

function renderWaiting(): void {
  const all = [...waiting];
  waiting.clear();
  for (const drawn of all) renderGuarded(drawn);
}

/** What fails to draw itself is reported, and leaves the others standing. */
export function renderGuarded(drawn: Drawn): void {
  try {
    drawn.renderNow();
  } catch (error) {
    reportError(error);
  }
}
