import type { ProviderAttempt, ProviderTokens } from '#contract/records/ProviderRecord.ts';
import type { AppWindow } from '../shell/app-window.ts';
import { openInSystemBrowser } from '../shell/open-in-system-browser.ts';

const longestWait = 10 * 60_000;
let running: AbortController | undefined;

/** The provider's tokens about the user; undefined when the user gave up. A new sign-in ends the one before. */
export async function askProvider(window: AppWindow, attempt: ProviderAttempt, username?: string): Promise<ProviderTokens | undefined> {
  cancelProvider();
  const asking = new AbortController();
  running = asking;
  const cancel = () => asking.abort();
  const timer = setTimeout(cancel, longestWait).unref();
  window.once('closed', cancel);
  try {
    const { AuthFlow } = await import('./AuthFlow.ts');
    const flow = new AuthFlow(attempt, openInSystemBrowser, asking.signal);
    await flow.fetchServiceConfiguration();
    await flow.makeAuthorizationRequest(username);
    if (asking.signal.aborted) return undefined;
    await window.focus();
    return flow.tokens;
  } catch (error) {
    if (asking.signal.aborted) return undefined;
    throw error;
  } finally {
    clearTimeout(timer);
    window.off('closed', cancel);
  }
}

export function cancelProvider(): void {
  running?.abort();
}
