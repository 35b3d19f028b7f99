import { html } from 'lit';
import { problemText, tellProblem } from '#common/problems.ts';
import { QZ_Image } from '#common/records/QZ_Image.ts';
import { isPromptTooLong, offersAI, requireAI } from '#common/utils/ai.ts';
import { textArea } from '#common/widgets/controls.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { alert } from '#common/widgets/questions.ts';
import { isGroup } from '../../model/PropertyStore.ts';
import { QZ_ChangeManager } from '../../model/QZ_ChangeManager.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { aiSource } from '../base/ai-source.ts';
import { SettingsPart } from '../base/SettingsPart.ts';
import type { QZ_ImageComp } from '../pictures/QZ_ImageComp.ts';

/** What the AI does with a group or with several components. */
const deeds = { convert: 'Make it a finished screen', fillimage: 'Fill the pictures', remix: 'Remix' };
type Deed = keyof typeof deeds;

/** So many pictures are drawn at a time. */
const mostPictures = 12;

/** What is under way, by the first component that it is about. */
const jobs = new WeakMap<object, AbortController>();

/** A screen that was drawn of single parts becomes a finished one, gets its pictures, or another face. */
export class QZ_AISelectionSettings extends SettingsPart {
  override readonly title = 'AI for the selection';
  override readonly icon = 'wand';
  override readonly needs = 'defaults' as never;
  private prompt = '';

  override get isNeeded() {
    const { items = [] } = this.settingsHolder;
    return !qz_main.IDEAMODE && this.editor.EDITOR && offersAI() && (items.length > 1 || items.some(isGroup));
  }

  override controls() {
    const job = jobs.get(this.members[0] ?? this);
    if (job)
      return [
        html`<div class="is-wide">${busyLine('Working on the selection')}</div>`,
        html`<button class="qz-btn is-wide" @click=${() => job.abort()}>Cancel</button>`,
      ];
    const write = (prompt: string) => {
      this.prompt = prompt;
    };
    const button = ([deed, label]: [string, string]) =>
      html`<button class="qz-btn is-wide" data-type=${deed} @click=${() => this.execute(deed as Deed)}>${label}</button>`;
    return [
      textArea('What to mind, or to change', { value: this.prompt, write, preview: write }, { width: 'wide' }),
      ...Object.entries(deeds).map(button),
    ];
  }

  private get members(): readonly QZ_Component[] {
    const { items = [] } = this.settingsHolder;
    return this.editor.page?.groupManager.componentsOf(this.editor.withContents(items)) ?? [];
  }

  private async execute(deed: Deed): Promise<void> {
    const { members } = this;
    const [first] = members;
    const prompt = this.prompt.trim();
    if (!first || isPromptTooLong(prompt) || !requireAI(deed !== 'fillimage')) return;
    if (deed === 'remix' && !prompt) return alert('Prompt cannot be empty.');
    if (deed === 'fillimage' && members.every(({ NAME }) => NAME === 'QZ_ImageComp'))
      return alert('Do not select only image placeholders. Select the entire wireframe for context');
    const job = new AbortController();
    jobs.set(first, job);
    this.renderNow();
    try {
      await (deed === 'fillimage' ? this.fillPictures(members, prompt, job.signal) : this.drawAnew(deed, members, prompt, job.signal));
      if (this.prompt.trim() === prompt) this.prompt = '';
    } catch (error) {
      if (!job.signal.aborted) tellProblem(error);
    }
    jobs.delete(first);
    this.renderNow();
  }

  /** Another screen comes beside what is selected, in its colours, its width and with its pictures. */
  private async drawAnew(deed: Deed, members: readonly QZ_Component[], prompt: string, signal: AbortSignal): Promise<void> {
    const { editor } = this;
    const { likeThe } = await import('../../generating/batch/ask-for.ts');
    const { referenceOf } = await import('../../generating/about.ts');
    const reference = referenceOf(members);
    const told = { prompt, userPrompt: prompt, content: reference?.words, ...likeThe(reference) };
    if (deed === 'remix') return void (await aiSource()?.aiToolSync(told, 'genui', signal));
    const picture = await (await editor.use('exportController'))?.drawSelection(1);
    const imageurl = picture instanceof Blob ? await this.send(picture) : picture;
    await aiSource()?.aiToolSync({ ...told, convert: true, hifi: true, ...(imageurl && { imageurl }) }, 'genuiscreen', signal);
  }

  private async send(picture: Blob): Promise<string> {
    const { uploadPicture } = await import('#subjects/assistant/upload-picture.ts');
    const { id = '', company = '' } = this.editor.projectObj ?? {};
    return (await uploadPicture(new File([picture], 'selection.png', { type: picture.type }), id, company)).imageUrl;
  }

  /** One after the other, each for what its place and the screen say. */
  private async fillPictures(members: readonly QZ_Component[], prompt: string, signal: AbortSignal): Promise<void> {
    const { saidBy, wordsOf } = await import('../../generating/about.ts');
    const empty = members.filter((each) => each.NAME === 'QZ_ImageComp' && !Reflect.get(each, 'imageID'));
    if (empty.length === 0) throw new Error('There is no empty picture in the selection.');
    const screen = wordsOf(
      members.filter((each) => !empty.includes(each)),
      300,
    ).replaceAll('\n', ', ');
    let problem = '';
    for (const picture of empty.slice(0, mostPictures)) {
      const shows = saidBy(picture);
      const words = [prompt, shows && shows !== 'Image' ? shows : 'A picture that suits this screen', `The screen says: ${screen}`];
      const data = { prompt: words.filter(Boolean).join('. ') };
      try {
        const answer = await aiSource()?.askAI('gencompdata', { comptype: picture.NAME, data }, picture.eid, signal);
        const { imageID = '', width = 0, height = 0 } = Object(answer?.data) as { imageID?: string; width?: number; height?: number };
        const image = Object.assign(new QZ_Image(), { id: imageID, width, height });
        // Its box stays as it was drawn.
        if (imageID && picture.onPage) QZ_ChangeManager.edit([picture], (each) => (each as QZ_ImageComp).setPicture(image, true));
      } catch (error) {
        signal.throwIfAborted();
        problem = problemText(error);
      }
    }
    qz_main.imageController?.refresh();
    if (problem) throw new Error(problem);
  }
}
