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
