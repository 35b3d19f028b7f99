import { tellProblem } from '#common/problems.ts';
import { keepKeysOfInputMethods } from '#common/utils/input-method.ts';
import { startTooltips } from '#common/widgets/tooltip.ts';
import type { PublicView } from '#contract/records/SharingRecord.ts';
import { fetchItem } from '#subjects/designs/announce.ts';
import { openDesignItem } from '#subjects/designs/open-item.ts';
import { endStartingMark, readPublicPage, returnToDoor } from '#subjects/public-page.ts';

// The public link of a design file or an embed.
globalThis.qz_main = { PUBLIC: true };
const { signal } = new AbortController();
startTooltips(signal);
keepKeysOfInputMethods(signal);
const id = readPublicPage<PublicView>()?.id ?? '';
const item = fetchItem(id);
item.catch(returnToDoor);
item
  .then((project) => {
    document.title = project.title;
    void import('#subjects/visitor-line.ts').then(({ openVisitorLine }) => openVisitorLine({ project: id }, () => fetchItem(id)));
    return openDesignItem(project);
  }, tellProblem)
  // Nothing comes any more where it could not be opened.
  .finally(endStartingMark);
