/*
 * Shows a public space from the data that readPublicPage finds, or an empty one without it, and
 * then opens a visitor line that is given leaveIfClosed to call.
 */
import { keepKeysOfInputMethods } from '#common/utils/input-method.ts';
import { startTooltips } from '#common/widgets/tooltip.ts';
import type { PublicSpace } from '#contract/records/SharingRecord.ts';
import { endStartingMark, readPublicPage } from '#subjects/public-page.ts';
import { PublicSpacePage } from './PublicSpacePage.ts';

const { signal } = new AbortController();
globalThis.qz_main = { PUBLIC: true };
startTooltips(signal);
keepKeysOfInputMethods(signal);
endStartingMark();
new PublicSpacePage(readPublicPage<PublicSpace>() ?? { title: '', boards: [] }, document.body, signal);

/** The frames end for themselves. */
async function leaveIfClosed(): Promise<void> {
  const { status } = await fetch(location.pathname);
  // Any other status leaves the page as it stands.
  if (status === 404) location.reload();
}
/**
 * A path of /space/My%20Plan gives "My Plan".
 */
const space = decodeURIComponent(location.pathname.replace('/space/', ''));
void import('#subjects/visitor-line.ts').then(({ openVisitorLine }) => openVisitorLine({ space }, leaveIfClosed));
