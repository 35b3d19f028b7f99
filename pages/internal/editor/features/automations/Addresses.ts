import { type AutomationLink, automationHash, parseAutomationLink } from '../../window/automation-links.ts';

/** The history entries of views. Each lies above that of the board, so that Back and Forward go through them. */
export class Addresses {
  /** The address of the board, which lies below the first entry of ours. */
  private board = '';

  /** `go` shows the view of an entry, and `leave` the board. Neither writes to the history. */
  constructor(go: (link: AutomationLink) => void, leave: () => void, lifetime: AbortSignal) {
    const follow = () => (this.depth > 0 ? go(parseAutomationLink(location.hash) ?? {}) : leave());
    addEventListener('popstate', () => (parseAutomationLink(location.hash) && this.depth === 0 ? undefined : follow()), {
      signal: lifetime,
    });
  }

  /** How many entries of ours lie on the board's. */
  private get depth(): number {
    return Number(Object(history.state).qzAutomations) || 0;
  }

  /** Writes the address of a view. With `isInstead` it replaces the present one, which was that of something that is gone. */
  write(path: readonly string[], isInstead: boolean): void {
    const { depth } = this;
    const hash = automationHash(path);
    if (depth > 0 && location.hash === hash) return;
    const place = location.pathname + location.search;
    const isOurs = parseAutomationLink(location.hash) !== null;
    try {
      if (isInstead && depth > 0 && isOurs) {
        history.replaceState(history.state, '', place + hash);
        return;
      }
      if (depth === 0 && !isOurs) this.board = place + location.hash;
      else if (depth === 0) history.replaceState(null, '', this.board || place);
      history.pushState({ qzAutomations: depth + 1 }, '', place + hash);
    } catch {
      // An address that the browser refuses leaves the history as it was.
    }
  }

  /** Back to the entry of the board. */
  async leave(): Promise<void> {
    if (this.depth === 0) return;
    const back = new Promise((resolve) => addEventListener('popstate', resolve, { once: true }));
    history.go(-this.depth);
    await back;
  }
}
