/*
 * Builds the settings of a section for two places, the properties panel and the quick toolbar,
 * from the same theme and stacking parts. Controls show the values of the first selected section,
 * while edits go to the whole selection. The toolbar adds a prompt that moves through three
 * states: closed, asking, and generating. The running job is kept in a map by section and not in
 * the toolbar, so its progress and its cancel button can be shown again when the section is
 * selected later.
 */
import type { TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { tellProblem } from '#common/problems.ts';
import { isPromptTooLong, offersAI, requireAI } from '#common/utils/ai.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { alert } from '#common/widgets/questions.ts';
import type { Diagram } from '#contract/diagram.ts';
import type { Owner } from '../../model/PropertyStore.ts';
import { aiSource } from '../base/ai-source.ts';
import { jobs } from '../base/converting.ts';
import {
  choice,
  colorBox,
  dropDown,
  html,
  inlineStyle,
  numberBox,
  PropertiesPanel,
  QuickToolbar,
  row,
  switchBox,
  toolButton,
} from '../base/kind.ts';
import { promptRow } from '../base/prompt-row.ts';
import { PromptSkill, skillFields } from '../base/prompt-skill.ts';
import { withoutOpacity } from '../base/rows.ts';
import { type AnyPart, SettingsPart } from '../base/SettingsPart.ts';
import type { QZ_Section } from './QZ_Section.ts';
import { diagramOn } from './read-diagram.ts';
import { THEMES } from './themes.ts';

/** What makes up the style of a section: the theme with the colours that it has painted. */
const STYLEPROPS = [
  'theme',
  'themeAccent',
  'layoutType',
  'fillColors',
  'fillType',
  'fillAlpha',
  'shadowType',
  'autoFontColor',
  'fontColor',
  'borderColors',
  'borderShow',
  'borderType',
  'borderWidth',
  'borderRadius',
];

/**
 * The keys are the values stored in the section, the words are what the user sees; 'appear' is
 * shown as Plain.
 */
const layouts = { card: 'Card', tab: 'Tab', minimal: 'Minimal', appear: 'Plain' };
const stackTypes = { none: 'Free', vertical: 'Column', horizontal: 'Row' };

/** Theme, accent and layout, and the style as a whole. */
class SectionThemeSettings extends SettingsPart<QZ_Section> {
  override readonly title = 'Section theme';
  override readonly icon = 'palette';
  override readonly needs = 'theme';

  override controls() {
    const [first] = this.components;
    if (!first) return [];
    // Without an accent of its own the box shows the edge colour of the theme's chip. Preview and
    // write both use accenting, so what is previewed is what gets written.
    const accent = {
      value: first.themeAccent || first.getChipColors().edge,
      write: (color: string) => this.applyAccent(color),
      preview: (color: string) => this.preview(accenting(color)),
    };
    // Any opacity above zero shows as on, but switching on writes 1: a fill of 0.4 that is
    // switched off and on again comes back opaque.
    const hasFill = { value: first.fillAlpha !== 0, write: (isOn: boolean) => this.property('fillAlpha').write(isOn ? 1 : 0) };
    const layout = this.property('layoutType');
    return [
      html`<div class="section-themes is-wide" role="group" aria-label="Theme">${Object.keys(THEMES).map((id) => this.themeItem(id))}</div>`,
      row('Layout', dropDown<string>('Layout', layout, layouts)),
      row('Accent', colorBox('Accent colour', withoutOpacity(accent))),
      first.themeAccent && wideButton('Clear accent', () => this.applyAccent()),
      switchBox('Fill', hasFill, { width: 'wide' }),
      this.editor.hasFeature('artworkController') && this.iconButtons(first),
      html`<div class="section-buttons is-wide">
        ${wideButton('Copy style', () => this.copyStyle())}${wideButton('Paste style', () => this.pasteStyle())}
      </div>`,
    ];
  }

  /** Sets the accent of the theme; without a colour it has its own again. */
  applyAccent(accent = ''): void {
    // The empty default is what clears the accent, as accenting then writes an empty string.
    this.edit(accenting(accent));
  }

  copyStyle(): void {
    const [first] = this.components;
    if (!first) return;
    // Derived values are spread over the stored ones, so the copy holds what the section shows
    // even where its properties store something else.
    const values = { ...first.e2xml.settings.properties, ...first.derived() };
    // Each name gets an entry, undefined where the section has no value for it, and the entries
    // keep the order of the list with the theme ahead of its colours.
    this.editor.editManager.copySectionStyle(Object.fromEntries(STYLEPROPS.map((name) => [name, Reflect.get(values, name)])));
    display_ActionIndicator('Section style copied');
  }

  pasteStyle(): void {
    // One style goes to each selected section within a single edit.
    const style = this.editor.sectionStyleClipboard;
    if (style) this.edit((section) => Object.assign(section, style));
    else display_ActionIndicator('Copy a section style first');
  }

  protected override face(): TemplateResult {
    const { fill, edge } = this.components[0]?.getChipColors() ?? {};
    return html`<i class="section-theme-chip" style=${inlineStyle({ background: fill, color: edge })}></i>`;
  }

  private themeItem(id: string): unknown {
    const { label, band, line, ink } = THEMES[id] ?? {};
    // Choosing a theme also drops the accent, in the same edit, so the new theme appears in its
    // own colours and one undo brings both back.
    const pick = () => this.edit((section) => Object.assign(section, { theme: id, themeAccent: '' }));
    const style = inlineStyle({ background: band, color: ink, borderColor: line });
    return html`<button data-id=${id} aria-pressed=${this.property('theme').value === id} style=${style} @click=${pick}>${label}</button>`;
  }

  private iconButtons({ titleIcon }: QZ_Section): unknown {
    const { write } = this.property('titleIcon');
    // The button is taken from the event before anything is awaited, because currentTarget is null
    // once the event has been dispatched.
    const pick = async ({ currentTarget }: Event) =>
      (await this.editor.use('artworkController'))?.pick(currentTarget as HTMLElement, 'icons', (path) => write(path), titleIcon);
    return html`<div class="section-buttons is-wide">
      ${wideButton(titleIcon ? 'Change icon' : 'Add title icon', pick)}${titleIcon ? wideButton('Remove icon', () => write('')) : ''}
    </div>`;
  }
}

const wideButton = (label: string, press: (event: Event) => unknown) =>
  html`<button class="qz-btn is-wide section-button" @click=${press}>${label}</button>`;

/**
 * An accent takes effect through a palette, so a section without one gets the white theme first:
 * '#FF0000' on an empty theme gives 'white' with that accent. Clearing leaves the theme as it is.
 */
const accenting = (accent: string) => (section: QZ_Section) => {
  if (accent && !section.getThemePalette()) section.theme = 'white';
  section.themeAccent = accent;
};

class SectionStackSettings extends SettingsPart<QZ_Section> {
  override readonly title = 'Stacking';
  override readonly icon = 'layout-rows';
  override readonly needs = 'stackType';

  override controls() {
    // The distance counts only between stacked things, so its row is left out while the first
    // section is free.
    const gap = numberBox('Gap', this.property('stackDistance'), { icon: null, unit: 'px', decimals: 0, max: 999 });
    return [
      choice('Stack', this.property('stackType'), stackTypes, { width: 'wide' }),
      this.components[0]?.stackType !== 'none' && row('Gap', gap),
    ];
  }

  protected override face(): TemplateResult {
    return icon(stackIcons[this.components[0]?.stackType ?? 'none'] ?? stackIcons.none);
  }
}

const stackIcons = { none: 'layout', vertical: 'layout-rows', horizontal: 'layout-columns' } as const;

/**
 * Each call makes new parts, since a part is bound to the panel or toolbar that holds it.
 */
const ownParts = (holder: object): AnyPart[] => [new SectionThemeSettings(holder as never), new SectionStackSettings(holder as never)];

export class QZ_SectionSettings extends PropertiesPanel<QZ_Section> {
  /**
   * The right side is evaluated before the field is replaced, so this.parts still gives the parts
   * of the base class; the section's own come ahead of them.
   */
  override readonly parts: readonly AnyPart[] = [...ownParts(this), ...(this as { parts: readonly AnyPart[] }).parts];
}

/** The quick toolbar of a section. With AI, it also takes a prompt for what is to lie on the section. */
export class QZ_SectionQuickSettings extends QuickToolbar<QZ_Section> {
  /**
   * Reads the inherited parts before replacing them, as the panel above does.
   */
  override readonly parts: readonly AnyPart[] = [...ownParts(this), ...(this as { parts: readonly AnyPart[] }).parts];
  /**
   * True while the prompt row takes the place of the usual controls.
   */
  private isAsking = false;
  /** A prompt that had no answer. */
  private unanswered = '';
  private readonly skill = new PromptSkill(this.editor, this);

  override show(items: readonly Owner[]): void {
    // Showing the same section again keeps an open prompt; another first item closes it, so a
    // prompt is not carried over to a different section.
    if (items[0] !== this.items[0]) {
      this.isAsking = false;
      this.unanswered = '';
    }
    super.show(items);
  }

  override close(): void {
    // Only the prompt row is given up here; a job under way is not aborted by this method.
    this.isAsking = false;
    super.close();
  }

  override controls() {
    return [aiSource() && offersAI() && toolButton('AI', 'sparkles', () => this.ask(true))];
  }

  protected override get takeover(): unknown {
    const [section] = this.components;
    const job = section && jobs.get(section);
    // A running job comes before the prompt. Cancelling aborts it, which makes the request in
    // generate fail and brings the prompt back.
    if (job) return [busyLine('Generating'), toolButton('Cancel', 'x', () => job.abort())];
    if (!this.isAsking) return super.takeover;
    const hint = this.diagram ? 'What should change?' : 'Prompt to fill this section';
    const row = promptRow(
      section ? this.skill.hintFor(section, hint) : hint,
      () => this.generate(),
      () => this.ask(false),
      this.unanswered,
    );
    return [section && this.skill.draw(section, hint), row];
  }

  /** What is there already is changed. */
  private get diagram(): Diagram | undefined {
    // Read anew at each access, so it follows the shapes as they lie now.
    return this.components[0] && diagramOn(this.components[0]);
  }

  private async generate(): Promise<void> {
    // The section is held from here on, because the selection may be another by the time the
    // answer comes.
    const [section] = this.components;
    const prompt = this.element.querySelector('input')?.value.trim() ?? '';
    if (!prompt) void alert('Prompt cannot be empty.');
    if (!prompt || !section || isPromptTooLong(prompt) || !requireAI()) return;
    const palette = section.getThemePalette();
    const present = this.diagram;
    // When there is no diagram this is undefined, and spreading it adds nothing to the request.
    const changes = present && { modify: true, userPrompt: prompt, present };
    const request = {
      prompt,
      ...(palette && { themeLabel: palette.label, themeAccent: palette.base }),
      ...(section.children.some(({ NAME }) => NAME === 'QZ_Note2') && { usualForm: 'board' }),
      ...changes,
      ...skillFields(section),
    };
    const job = new AbortController();
    // The job must be registered before ask redraws the toolbar, or the redraw would find no job
    // and show the usual controls instead of the busy line.
    jobs.set(section, job);
    this.ask(false);
    // Handles a cancel as well as a failure. It sets the fields directly, since ask would empty
    // the prompt that is to be offered again, and does so only if the section is still the first
    // one.
    const fail = (error: unknown) => {
      tellProblem(error);
      if (section === this.components[0]) {
        this.isAsking = true;
        this.unanswered = prompt;
      }
    };
    await aiSource()?.generateAIComp(request, section.eid, 'QZ_Section', job.signal).catch(fail);
    // The catch above lets this run after a failure too. The job has to go before the redraw, or
    // the toolbar would keep showing it as busy.
    jobs.delete(section);
    if (section === this.components[0]) this.renderNow();
  }

  private ask(isAsking: boolean): void {
    this.isAsking = isAsking;
    this.unanswered = '';
    this.renderNow();
    // The input exists only after the redraw, so the focus comes last; when the prompt closes
    // there may be none to focus.
    this.element.querySelector('input')?.focus();
  }
}
