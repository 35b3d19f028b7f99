import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { builtInLabels } from '#contract/records/LabelRecord.ts';
import type { AtelionController } from '../AtelionController.ts';
import { isDesignFile } from '../sections.ts';

/** A chip over the items of a workspace. */
export interface FilterLabel {
  id: string;
  name: string;
  /** The service filters the default workspace, which comes page by page. */
  defaultSpace: boolean;
  admits?(item: QZ_Project): boolean;
}

const isBoard = ({ drawingType }: QZ_Project) => drawingType === 'mindcove';
const ofDefault = (id: keyof typeof builtInLabels): FilterLabel => ({ id, name: builtInLabels[id].name, defaultSpace: true });
const all = ofDefault('all');

/** The chips that narrow the items of the open workspace. */
export class LabelFilter {
  readonly labelCollection: readonly FilterLabel[] = [
    all,
    ...(['owner', 'shared', 'public', 'readonly'] as const).map(ofDefault),
    { id: 'wireframes', name: 'Wireframes', defaultSpace: false, admits: (item) => item.projectType === 'uidrawing' && !isBoard(item) },
    { id: 'boards', name: 'Boards', defaultSpace: false, admits: isBoard },
    { id: 'files', name: 'Design files', defaultSpace: false, admits: isDesignFile },
    { id: 'publicprojects', name: 'Public', defaultSpace: false, admits: ({ share }) => share },
  ];

  constructor(private readonly atelion: AtelionController) {}

  /** Each workspace keeps its own. */
  get selectedLabel(): FilterLabel {
    return this.listLabels().find(({ id }) => id === this.atelion.selectedAtelion?.projectListLabel) ?? all;
  }

  /** The labels that the open workspace can be filtered by. */
  listLabels(): FilterLabel[] {
    const { id, projects } = this.atelion.selectedAtelion ?? {};
    const isOffered = (label: FilterLabel) =>
      label.defaultSpace === (id === 'default') && (label.id !== 'files' || projects?.some(isDesignFile));
    return this.labelCollection.filter((label) => label === all || isOffered(label));
  }

  /** Takes "qzLabelItem" and the label's id. */
  selectLabel(chipId: string): void {
    this.selectLabelUI(chipId.replace(/^qzLabelItem/, ''));
  }

  /** Shows what has the label, and ends the search in the workspace. */
  selectLabelUI(labelId: string): void {
    if (this.atelion.main.PUBLIC) return;
    this.selectLabelByName(labelId);
    this.atelion.projectController.searchAtelionHandler('');
  }

  selectLabelByName(labelId: string): void {
    const { selectedAtelion: space, main } = this.atelion;
    if (space && this.labelCollection.some(({ id }) => id === labelId)) space.projectListLabel = labelId;
    main.redraw();
  }
}
