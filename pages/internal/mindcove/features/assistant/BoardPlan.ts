import { html, nothing, type TemplateResult } from 'lit';
import type { PlannedItem, WindowCalls } from '../../../../../contract/ai/hands.ts';
import { thingOf } from '../../../../../contract/ai/things.ts';
import { icon } from '../../../common/icons.ts';
import { checkBox } from '../../../common/widgets/controls.ts';
import { imageSwitch } from './ImagesAsk.ts';

interface Options {
  readonly create: (items: readonly (PlannedItem & { withPictures: boolean })[]) => unknown;
  readonly changed: () => unknown;
  /** What the user has chosen before. */
  readonly startsWithPictures: boolean | undefined;
}

/** What Veka would make, from which the user chooses. */
export class BoardPlan {
  isDone = false;
  private status = '';
  private readonly dropped = new Set<PlannedItem>();
  private readonly withoutPictures: Set<PlannedItem>;

  constructor(
    private readonly plan: WindowCalls['plan'],
    private readonly options: Options,
  ) {
    this.withoutPictures = new Set(options.startsWithPictures === false ? plan.items : []);
  }

  close(status = ''): void {
    if (this.isDone) return;
    Object.assign(this, { isDone: true, status });
    this.options.changed();
  }

  draw(): TemplateResult {
    const { title, items } = this.plan;
    const chosen = items.filter((item) => !this.dropped.has(item));
    const create = () => {
      if (this.isDone || chosen.length === 0) return;
      this.close(`Making ${chosen.length} of ${items.length}`);
      this.options.create(chosen.map((item) => ({ ...item, withPictures: this.hasPictures(item) })));
    };
    const footer = this.isDone
      ? html`<p class="qz-quiet qzVekaLocalPlanStatus">${this.status || 'Skipped.'}</p>`
      : html`<button class="qz-btn is-main" ?disabled=${chosen.length === 0} @click=${create}>${icon('sparkles')}Create ${chosen.length === 1 ? '1 thing' : `${chosen.length} things`}</button>`;
    return html`<section class="hands-form qzHVOPlan">
      <h3>${title}</h3>
      <ul class="hands-plan">
        ${items.map((item) => this.row(item))}
      </ul>
      <div class="qzHVOPlanFooter">${footer}</div>
    </section>`;
  }

  /** How it went on. */
  tell(status: string): void {
    this.status = status;
    this.options.changed();
  }

  private hasPictures(item: PlannedItem): boolean {
    return this.plan.canDraw && thingOf(item.kind).hasPictures === true && !this.withoutPictures.has(item);
  }

  private row(item: PlannedItem): TemplateResult {
    const { label, hasPictures } = thingOf(item.kind);
    const isOn = !this.withoutPictures.has(item);
    const flip = (set: Set<PlannedItem>) => () => {
      if (this.isDone) return;
      if (!set.delete(item)) set.add(item);
      this.options.changed();
    };
    const pictures = imageSwitch('Pictures', isOn, flip(this.withoutPictures), this.isDone || this.dropped.has(item));
    return html`<li>
      ${checkBox(item.title, { value: !this.dropped.has(item), write: flip(this.dropped) }, { disabled: this.isDone })}
      <span class="qz-quiet">${label}: ${item.brief}</span>
      ${hasPictures && this.plan.canDraw ? pictures : nothing}
    </li>`;
  }
}
