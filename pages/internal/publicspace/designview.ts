import type { PublicView } from '../../../contract/records/SharingRecord.ts';
import { fetchItem } from '../common/designs/announce.ts';
import { openDesignItem } from '../common/designs/open-item.ts';
import { tellProblem } from '../common/problems.ts';
import { readPublicPage } from '../common/public-page.ts';
import { startTooltips } from '../common/widgets/tooltip.ts';

// The public link of a design file or an embed.
globalThis.qz_main = { PUBLIC: true };
startTooltips(new AbortController().signal);
fetchItem(readPublicPage<PublicView>()?.id ?? '').then((project) => {
  document.title = project.title;
  return openDesignItem(project);
}, tellProblem);
