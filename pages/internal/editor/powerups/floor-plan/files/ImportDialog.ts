import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { GivenPlan } from '#contract/powerups/floor-plan.ts';
import { isBlank } from '#contract/powerups/floor-plan.ts';
import { DocumentImport, type ImportPreview, type ImportWords } from '../../base/DocumentImport.ts';
import { ImportProblem } from '../../base/import-problem.ts';
import { planPicture } from '../drawing/plan-svg.ts';
import type { QZ_FloorPlan_ID } from '../QZ_FloorPlan_ID.ts';
import { putAndShow, readImport } from '../replacing.ts';
import { loadArtwork } from '../stamp-library.ts';

/** Reads a floor plan from a text or a file, shows it, and puts it in the place of the present one. */
export class QZ_FloorPlanImportController extends DocumentImport<GivenPlan> {
  protected override readonly longest = 10_000_000;
  protected override readonly words: ImportWords = {
    noun: 'floor plan',
    accept: '.json,.txt',
    hint: 'The JSON that another floor plan was exported to',
    placeholder: '{"rooms": [{"label": "Kitchen", "type": "kitchen", "x": 0, "y": 0, "w": 8, "h": 6}]}',
  };

  constructor(private readonly component: QZ_FloorPlan_ID) {
    super();
  }

  async open(): Promise<void> {
    const { component } = this;
    const read = await this.ask();
    if (!read) return;
    if (component.isReadonly) display_ActionIndicator('This floor plan can no longer be changed here.');
    else putAndShow(component, read);
  }

  protected override get taking() {
    const { document } = this.component;
    const isNew = !document || isBlank(document);
    return isNew ? { label: 'Add the plan' } : { label: 'Replace the plan', replaced: 'The present plan' };
  }

  protected override parse(text: string): GivenPlan {
    if (!text.trim()) throw new ImportProblem('Paste a floor plan first, or choose a file.');
    const read = readImport(text);
    if (typeof read === 'string') throw new ImportProblem(read);
    return read;
  }

  protected override describe({ plan, title, notes }: GivenPlan): ImportPreview {
    const { rooms, items, labels } = plan;
    const stats = `${rooms.length} rooms · ${items.length} items · ${labels.length} labels`;
    return { stats: title ? `${stats} · "${title}"` : stats, notes };
  }

  protected override async draw({ plan }: GivenPlan): Promise<string> {
    const look = { theme: 'soft', showDims: false, units: 'm', fontScale: 'm' };
    return planPicture(plan, { ...look, artwork: await loadArtwork(plan) }).svg;
  }
}
