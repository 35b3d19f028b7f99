import type { FrameLocator, Locator, Page } from 'playwright';
import { soon } from './patience.ts';

/** What an artifact draws, behind the page that lies around each. */
export const insideArtifact = (window: Page, holder = '#a'): FrameLocator =>
  window.frameLocator(`${holder} iframe[aria-label=Artifact]`).frameLocator('iframe');

/** Waits until a frame shows it that may be replaced meanwhile, which ends Playwright's own wait as if the window had closed. */
export const whenShown = (element: Locator): Promise<void> => soon(() => element.waitFor());
