import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { checkBox } from '#common/widgets/controls.ts';
import { openMenu } from '#common/widgets/menu.ts';
import type { ProposedItem, WindowCalls } from '#contract/ai/hands.ts';
import { type ThingName, thingOf } from '#contract/ai/things.ts';
import { imageSwitch } from './ImagesAsk.ts';

type Chosen = ProposedItem & { readonly withPictures: boolean };

interface Options {
  readonly create: (items: readonly Chosen[]) => unknown;
  readonly changed: () => unknown;
  /** What the user has chosen before. */
  readonly startsWithPictures: boolean | undefined;
  /** Other kinds that a thing can be instead. Without them it stays what it is. */
  readonly related?: (kind: ThingName) => readonly ThingName[];
  /** Something else is under way, and has to end first. */
  readonly isBusy?: () => boolean;
  /** Called when the user chooses nothing. */
  readonly skip?: () => unknown;
  /** The name of who makes it. */
  readonly maker?: string;
}

/** The plan of what Veka would make, from which the user chooses. */
export class BoardPlan {
  isDone = false;
  private status = '';
  private readonly dropped = new Set<ProposedItem>();
  private readonly withoutPictures: Set<ProposedItem>;
  /** The kinds that the user has chosen, and what each thing can still be. */
  private readonly swaps = new Map<ProposedItem, { readonly kind: ThingName; readonly others: readonly ThingName[] }>();

  constructor(
    private readonly plan: WindowCalls['plan'],
    private readonly options: Options,
  ) {
    this.withoutPictures = new Set(options.startsWithPictures === false ? plan.items : []);
  }

  close(status = ''): void {
    if (this.isDone && (!status || status === this.status)) return;
    this.isDone = true;
    this.status = status;
    this.options.changed();
  }

  /** What the user has left of it, as it is to be. */
  get chosen(): readonly Chosen[] {
    const items = this.plan.items.filter((item) => !this.dropped.has(item));
    return items.map((item) => ({ ...item, kind: this.kindOf(item), withPictures: this.hasPictures(item) }));
  }

  draw(): TemplateResult {
    const { title, items } = this.plan;
    const { chosen } = this;
    const create = () => {
      if (this.isDone || chosen.length === 0) return;
      const { maker } = this.options;
      const [made, all] = [chosen.length, items.length];
      this.close(maker ? `Generating ${made} of ${all} items with ${maker}…` : `Making ${made} of ${all}`);
      this.options.create(chosen);
    };
    const skip = () => {
      this.close();
      this.options.skip?.();
    };
    const skipButton = this.options.skip ? html`<button class="qz-btn" @click=${skip}>Skip</button>` : nothing;
    const footer = this.isDone
      ? html`<p class="qz-quiet qzVekaLocalPlanStatus">${this.status || 'Skipped.'}</p>`
      : html`<div class="qz-line"><button class="qz-btn is-main" ?disabled=${chosen.length === 0 || this.isBusy} @click=${create}>${icon('sparkles')}Create ${chosen.length === 1 ? '1 thing' : `${chosen.length} things`}</button>${skipButton}</div>`;
    return html`<section class="hands-form qzHVOPlan">
      ${title ? html`<h3>${title}</h3>` : nothing}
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

  private get isBusy(): boolean {
    return this.options.isBusy?.() ?? false;
  }

  private kindOf(item: ProposedItem): ThingName {
    return this.swaps.get(item)?.kind ?? item.kind;
  }

  private hasPictures(item: ProposedItem): boolean {
    const { canDraw } = this.plan;
    return canDraw && !qz_main.FILEMODE && thingOf(this.kindOf(item)).hasPictures === true && !this.withoutPictures.has(item);
  }

  private row(item: ProposedItem): TemplateResult {
    const { label, hasPictures } = thingOf(this.kindOf(item));
    const isOn = !this.withoutPictures.has(item);
    const flip = (set: Set<ProposedItem>) => () => {
      if (this.isDone || this.isBusy) return;
      if (!set.delete(item)) set.add(item);
      this.options.changed();
    };
    const pictures = imageSwitch('Pictures', isOn, flip(this.withoutPictures), this.isDone || this.dropped.has(item));
    return html`<li>
      ${checkBox(item.title, { value: !this.dropped.has(item), write: flip(this.dropped) }, { disabled: this.isDone })}
      <span class="qz-quiet">${this.typePicker(item, label)}: ${item.brief}</span>
      ${hasPictures && this.plan.canDraw ? pictures : nothing}
    </li>`;
  }

  /** The kind in words. Pressed, it offers related ones, the one before first. */
  private typePicker(item: ProposedItem, label: string): unknown {
    const kind = this.kindOf(item);
    const others = this.swaps.get(item)?.others ?? this.options.related?.(kind) ?? [];
    if (others.length === 0 || this.isDone) return label;
    const swap = (to: ThingName) => {
      if (this.isDone || this.isBusy) return;
      this.swaps.set(item, { kind: to, others: [kind, ...others.filter((other) => other !== to)] });
      this.options.changed();
    };
    const items = others.map((other) => ({ label: thingOf(other).label, run: () => swap(other) }));
    const head = html`<div class="qz-quiet hands-menu-head">Swap to a related type</div>`;
    const open = ({ currentTarget }: Event) => this.isBusy || openMenu(currentTarget as HTMLElement, items, { head });
    return html`<button class="hands-type" aria-haspopup="menu" @click=${open}>${label}${icon('chevron-down')}</button>`;
  }
}
