import { html, nothing } from 'lit';
import { QZ_PowerupManager } from '#common/managers.ts';
import { problemText } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Powerup } from '#common/records/catalogue.ts';
import { uploadFile } from '#common/remote.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { dropDown, switchBox, textArea, textField } from '#common/widgets/controls.ts';
import type { PowerupFields } from '#contract/managers/QZ_PowerupManager.ts';
import { powerupCategories } from '#contract/records/PowerupRecord.ts';
import { formProperty } from '#subjects/store/form.ts';

const modes = { all: 'In every view', editor: 'While editing', review: 'Outside the editor' };

type PictureKind = 'icon' | 'thumbnail' | 'screenshot';

/** The form in which staff describe a power-up; its page is a folder that lies with the service. */
export class PowerupForm {
  private readonly values: PowerupFields;
  private readonly files: Record<PictureKind, File[]> = { icon: [], thumbnail: [], screenshot: [] };
  private isRunning = false;
  private problem = '';

  constructor(
    private readonly powerup: QZ_Powerup | undefined,
    private readonly redraw: () => void,
    private readonly done: () => void,
  ) {
    const { id, name = '', slug = '', description = '', detailsMarkdown = '', mode = 'all', isPublic = false } = powerup ?? {};
    const category = powerup?.category ?? powerupCategories[0];
    this.values = { ...(id && { id }), name, source: 'url', slug, description, detailsMarkdown, category, mode, isPublic };
  }

  draw(): unknown {
    const { values, redraw, isRunning, problem } = this;
    const categories = Object.fromEntries([...new Set([values.category, ...powerupCategories])].map((name) => [name, name]));
    const label = (text: string, field: unknown) => html`<div class="qz-label">${text}${field}</div>`;
    return html`<h3 class="qz-title">${this.powerup ? 'Edit the power-up' : 'Add a power-up'}</h3>
      ${textField('Name', formProperty(values, 'name'), { maxLength: 200 })}
      ${textField('Path', formProperty(values, 'slug'), { maxLength: 200 })}
      <p class="qz-quiet">The folder of its page, below “powerups” in the data of the service.</p>
      ${textField('Short description', formProperty(values, 'description'), { maxLength: 2000 })}
      ${textArea('Details, in markdown', formProperty(values, 'detailsMarkdown'))}
      ${label('Category', dropDown<string>('Category', formProperty(values, 'category', redraw), categories))}
      ${label('Mode', dropDown<keyof typeof modes>('Mode', formProperty(values, 'mode', redraw), modes))}
      ${switchBox('May show its data to visitors', formProperty(values, 'isPublic', redraw))}
      ${this.fileField('Icon', 'icon')}${this.fileField('Thumbnail', 'thumbnail')}${this.fileField('Screenshots', 'screenshot')}
      ${problem ? html`<p class="qz-error" role="alert">${problem}</p>` : nothing}
      <button id="qzAddPowerupSubmitBtn" class="qz-btn is-main is-large" ?disabled=${isRunning} @click=${() => this.handleAddPowerupSubmit()}>
        ${isRunning ? html`<i class="qz-spinner"></i>` : nothing}Submit
      </button>`;
  }

  private fileField(label: string, kind: PictureKind): unknown {
    const isMany = kind === 'screenshot';
    const take = ({ currentTarget }: Event) => (this.files[kind] = [...((currentTarget as HTMLInputElement).files ?? [])]);
    return html`<label class="qz-label">
      ${label}<input type="file" accept=${isMany ? 'image/*,video/*' : 'image/*'} ?multiple=${isMany} @change=${take} />
    </label>`;
  }

  private async handleAddPowerupSubmit(): Promise<void> {
    if (this.isRunning) return;
    this.isRunning = true;
    this.problem = '';
    this.redraw();
    try {
      const { id } = await QZ_PowerupManager.savePowerup(QZ_UserSession.getUser(), this.values);
      const areStored = await this.processPowerupFiles(id);
      const verb = this.powerup ? 'edited' : 'created';
      display_ActionIndicator(areStored ? `Powerup ${verb} successfully` : 'Powerup created successfully, failure in uploading files');
      this.done();
    } catch (error) {
      this.problem = problemText(error);
    }
    this.isRunning = false;
    this.redraw();
  }

  /** Screenshots go one by one, and so keep their order. False when any of the files has failed. */
  private async processPowerupFiles(powerupid: string): Promise<boolean> {
    const { icon, thumbnail, screenshot } = this.files;
    const upload = (kind: PictureKind, file: File) =>
      uploadFile('powerupupload', { powerupid, kind }, file).then(
        () => true,
        () => false,
      );
    const single = Object.entries({ icon, thumbnail }).flatMap(([kind, [file]]) => (file ? upload(kind as PictureKind, file) : []));
    let isWhole = true;
    for (const file of screenshot) isWhole = (await upload('screenshot', file)) && isWhole;
    return (await Promise.all(single)).every(Boolean) && isWhole;
  }
}
