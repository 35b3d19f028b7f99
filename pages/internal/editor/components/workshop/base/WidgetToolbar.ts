import type { TemplateResult } from 'lit';
import type { IconName } from '#common/icons.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { toggleButton } from '#common/widgets/controls.ts';
import { confirm } from '#common/widgets/questions.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { colorTool } from '../../base/color-tool.ts';
import { type Generated, GeneratingToolbar } from '../../base/GeneratingToolbar.ts';
import type { Owned } from './Owned.ts';
import type { Widget } from './Widget.ts';

type Flags<C> = { [Name in keyof C]: C[Name] extends boolean ? Name : never }[keyof C];

interface Command<C> {
  /** What a user is told who does not own all that is selected; without it, every editor may. */
  readonly refusal?: string;
  /** Asked first, with the word on its button. */
  readonly question?: readonly [text: string, action: string] | false;
  readonly run: (widget: C) => void;
  readonly done?: string | false;
}

/** The quick toolbar of a widget. Fill, border, corners and font come from the shared parts; the AI's menu shows where it knows the kind. */
export class WidgetToolbar<C extends Widget> extends GeneratingToolbar<C & Generated> {
  protected override requestFields(userPrompt: string, isConversion: boolean): object {
    return isConversion ? { userPrompt } : { replace: true };
  }

  /** All take the opposite of what the first one has. */
  protected toggle(label: string, name: Flags<C>, icon: IconName): TemplateResult {
    const value = this.components[0]?.[name] === true;
    return toggleButton(label, { value, write: (isOn) => this.edit((widget) => Object.assign(widget, { [name]: isOn })) }, icon);
  }

  protected autoSize(): TemplateResult {
    return this.toggle('Auto size', 'autoHeight' as Flags<C>, 'arrows-vertical');
  }

  protected color(label: string, icon: IconName, read: (widget: C) => string, assign: (widget: C, color: string) => void): TemplateResult {
    const [first] = this.components;
    const each = (color: string) => (widget: C) => assign(widget, color);
    return colorTool(label, icon, {
      value: first && read(first),
      write: (color) => this.edit(each(color)),
      preview: (color) => this.preview(each(color)),
    });
  }

  protected accent(follow?: (widget: C, color: string) => void): TemplateResult {
    return this.color(
      'Accent colour',
      'paint',
      ({ borderColor }) => borderColor,
      (widget, color) => {
        widget.borderColor = color;
        follow?.(widget, color);
      },
    );
  }

  /** The fill, and what `others` makes of its colour. */
  protected cardColor(others: (color: string) => object): TemplateResult {
    const assign = (widget: C, color: string) => Object.assign(widget, { fillColors: [color, color] }, others(color));
    return this.color('Card colour', 'background', ({ fillColors }) => fillColors[0], assign);
  }

  protected borderToggle(): TemplateResult {
    const write = (isOn: boolean) =>
      this.edit((widget) =>
        Object.assign(widget, isOn ? { borderType: 'solid', borderWidth: Math.max(1, widget.borderWidth) } : { borderType: 'none' }),
      );
    return toggleButton('Show border', { value: this.components[0]?.borderType !== 'none', write }, 'border-outer');
  }

  /** One undo step over all that is selected. */
  protected async command({ refusal, question, run, done }: Command<C>): Promise<void> {
    const { components } = this;
    if (refusal && !components.every((widget) => (widget as unknown as Owned).isOwner())) return display_ActionIndicator(refusal);
    if (question && !(await confirm(question[0], { action: question[1], danger: true }))) return;
    this.editor.stopEditingText();
    QZ_ChangeManager.edit(
      components.filter(({ onPage }) => onPage),
      (widget) => widget.edit(() => run(widget)),
    );
    if (done) display_ActionIndicator(done);
  }
}
