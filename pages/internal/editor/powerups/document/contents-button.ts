import { toolButton } from '#common/widgets/controls.ts';
import { showContents } from '../writing/rich-text/contents.ts';
import type { QZ_Document_ID } from './QZ_Document_ID.ts';

/** Lists the headings, for those who write and those who only read. */
export const contentsButton = (component: QZ_Document_ID): unknown =>
  toolButton('Contents', 'list-search', ({ currentTarget }) => {
    const headings = [...component.ground.querySelectorAll<HTMLElement>('h2[data-num], h3[data-num]')];
    showContents(currentTarget as HTMLElement, { headings, go: (id) => component.goToHeading(id), hasTop: true });
  });
