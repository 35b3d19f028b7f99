import type { FrameLocator, Page } from 'playwright';

/** What an artifact draws, behind the page that lies around each. */
export const insideArtifact = (window: Page, holder = '#a'): FrameLocator =>
  window.frameLocator(`${holder} iframe[aria-label=Artifact]`).frameLocator('iframe');
