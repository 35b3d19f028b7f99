import { html, render, type TemplateResult } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { panelSection } from '#common/widgets/controls.ts';
import { openPopover } from '#common/widgets/popover.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { Settings, type SettingsHolder } from './Settings.ts';
import { isOpen } from './sections.ts';
import { isSketched } from './twins.ts';

/** A component that has the properties of `Group`. */
type Having<Group> = QZ_Component & Group & { readonly defaults: Group };

/** A part of whatever group. */
export type AnyPart = Pick<SettingsPart, 'title' | 'isNeeded' | 'isAction' | 'section' | 'button'>;

/** Edits one aspect of every kind that has the properties of `Group`: a section of the full panel, a button of the quick toolbar. */
export abstract class SettingsPart<Group extends object = object> extends Settings<Having<Group>> {
  abstract readonly title: string;
  abstract readonly icon: IconName;
  /** The part shows when a selected component has this property. */
  abstract readonly needs: keyof Group;
  /** The part changes what is done with a component, and not how that looks. */
  readonly isAction: boolean = false;
  /** The kit whose components the part is for; it leaves those of the other one alone. */
  protected readonly kit: 'wire' | 'sketch' | undefined = undefined;
  private ofKit: { readonly all: readonly Having<Group>[]; readonly own: readonly Having<Group>[] } | undefined;
  private readonly popover = Object.assign(document.createElement('div'), {
    className: 'qz-popover qz-section-body editor-quick-part',
    role: 'dialog',
  });

  constructor(readonly settingsHolder: SettingsHolder<Having<Group>>) {
    super(settingsHolder.editor);
  }

  get components(): readonly Having<Group>[] {
    const { components: all } = this.settingsHolder;
    if (!this.kit) return all;
    if (this.ofKit?.all !== all) {
      const own = all.filter((component) => isSketched(component) === (this.kit === 'sketch'));
      this.ofKit = { all, own: own.length === all.length ? all : own };
    }
    return this.ofKit.own;
  }

  get isNeeded(): boolean {
    return this.has(this.needs);
  }

  override renderNow(): void {
    this.settingsHolder.renderNow();
  }

  /** What its button in the quick toolbar shows. */
  protected face(): TemplateResult {
    return icon(this.icon);
  }

  section(): TemplateResult {
    return panelSection(this.title, isOpen(this.editor, this.NAME), this.content, { id: this.eid });
  }

  button(): TemplateResult {
    const draw = () => render(this.content, this.popover);
    const open = ({ currentTarget }: Event) => {
      this.popover.ariaLabel = this.title;
      draw();
      openPopover(currentTarget as HTMLElement, this.popover);
    };
    if (this.popover.isConnected) draw();
    return html`<button class="qz-tool" aria-label=${this.title} aria-haspopup="dialog" @click=${open}>${this.face()}</button>`;
  }
}
