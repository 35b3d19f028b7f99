import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { problemText, tellProblem } from '#common/problems.ts';
import { offersAI } from '#common/utils/ai.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { pickFiles } from '#common/utils/pick-files.ts';
import { checkBox, choice, dropDown, textArea, textField } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import {
  type ArtifactCategory,
  type ArtifactEntry,
  type ArtifactScope,
  artifactCategories,
  artifactScopes,
} from '#contract/artifact-library.ts';
import { cutText } from '#contract/cut-text.ts';
import type { ArtifactDetails } from '#contract/rooms/artifact-library.ts';
import type { QZ_Artifact_ID } from '#editor/powerups/artifact/QZ_Artifact_ID.ts';
import type { QZ_ArtifactLibrary } from './QZ_ArtifactLibrary.ts';

interface Subject {
  /** The tile whose application is published; without it only the details change. */
  readonly tile?: QZ_Artifact_ID;
  /** The entry that is changed. */
  readonly entry?: ArtifactEntry;
}

/** The most letters of a picture of the running application: a larger one is left out. */
const longestShot = 3 * 2 ** 20;

/** Publishes an application, or changes how it appears. */
export async function openPublishDialog(library: QZ_ArtifactLibrary, subject: Subject): Promise<void> {
  const form = new PublishForm(library, subject);
  await openDialog<void>({
    title: subject.tile ? 'Publish to the library' : 'Edit library details',
    about: subject.tile?.cid ?? subject.entry?.id,
    width: 520,
    body: (dialog) => form.draw(dialog),
    footer: (dialog) => form.buttons(dialog),
  });
  form.end();
}

class PublishForm {
  private draft: ArtifactDetails;
  private updates: boolean;
  private busy = '';
  private problem = '';
  private look = '';
  private sourceImage = '';
  private isOver = false;
  private dialog: Dialog<void> | undefined;

  constructor(
    private readonly library: QZ_ArtifactLibrary,
    private readonly subject: Subject,
  ) {
    const { tile, entry } = subject;
    this.updates = entry !== undefined;
    this.draft = {
      name: entry?.name ?? tile?.getFrameTitle() ?? '',
      description: entry?.description ?? '',
      tags: [...(entry?.tags ?? [])],
      category: entry?.category ?? 'general',
      scope: entry?.scope ?? 'team',
    };
  }

  end(): void {
    this.isOver = true;
  }

  private field<Name extends keyof ArtifactDetails>(name: Name) {
    const write = (value: ArtifactDetails[Name]) => {
      this.draft = { ...this.draft, [name]: value };
      this.dialog?.redraw();
    };
    return { value: this.draft[name], write, preview: write };
  }

  draw(dialog: Dialog<void>): unknown {
    this.dialog = dialog;
    const { tile, entry } = this.subject;
    const { name, scope, tags } = this.draft;
    const labels = Object.fromEntries(artifactCategories.map(({ v, l }) => [v, l])) as Record<ArtifactCategory, string>;
    const category = {
      value: this.draft.category as ArtifactCategory,
      write: (value: ArtifactCategory) => this.field('category').write(value),
    };
    const words = {
      value: tags.join(', '),
      write: (text: string) =>
        this.field('tags').write(
          text
            .split(',')
            .map((tag) => cutText(tag.trim(), 30))
            .filter(Boolean)
            .slice(0, 12),
        ),
    };
    const update = (value: boolean) => {
      this.updates = value;
      dialog.redraw();
    };
    return html`<div class="qz-form" ?inert=${this.busy !== ''}>
      <p class="qz-quiet">
        ${tile ? 'A copy of this app as it is now. Boards that add it keep that copy.' : 'Update how this app appears in the library. The published app itself stays as it is.'}
      </p>
      ${textField('Name', this.field('name'), { maxLength: 80 })}
      ${textArea('Description', this.field('description'), { maxLength: 500, placeholder: 'What does a team do with it?' })}
      ${textField('Tags', words, { placeholder: 'Such as: vote, lunch' })}
      ${offersAI() ? html`<button class="qz-btn" @click=${() => this.fill()}>${icon('sparkles')}${this.busy === 'fill' ? 'Writing...' : 'Fill with AI'}</button>` : nothing}
      <div class="qz-label">Category${dropDown('Category', category, labels)}</div>
      <div class="qz-label">
        Who can find it${choice('Who can find it', { value: scope, write: (value: ArtifactScope) => this.field('scope').write(value) }, artifactScopes)}
      </div>
      ${tile && entry ? checkBox(`Update '${entry.name}' instead of adding a new one`, { value: this.updates, write: update }) : nothing}
      ${!tile && entry?.scope === 'public' && scope === 'public' ? this.cover(entry) : nothing}
      ${this.problem && name.trim() ? html`<p role="alert" class="qz-error">${this.problem}</p>` : nothing}
    </div>`;
  }

  private cover(entry: ArtifactEntry): unknown {
    const write = (look: string) => {
      this.look = look;
    };
    const pick = async () => {
      const [file] = await pickFiles({ accept: 'image/*' });
      const refuse = () => {
        display_ActionIndicator('Could not read that image');
        return '';
      };
      if (file) this.sourceImage = await shrunk(file).catch(refuse);
      this.dialog?.redraw();
    };
    const clear = () => {
      this.sourceImage = '';
      this.dialog?.redraw();
    };
    return html`<div class="qz-form artifact-cover">
      ${entry.thumbnailUrl ? html`<img src=${entry.thumbnailUrl} alt="Cover">` : nothing}
      ${textField('Look of the cover', { value: this.look, write, preview: write }, { placeholder: 'Such as: paper cut, in green' })}
      <div class="qz-line">
        <button class="qz-btn" @click=${pick}>${icon('photo')}${this.sourceImage ? 'Another picture' : 'After a picture'}</button>
        ${this.sourceImage ? html`<button class="qz-btn is-plain" @click=${clear}>Without the picture</button>` : nothing}
        <button class="qz-btn" @click=${() => this.drawCover(entry)}>${icon('sparkles')}${this.busy === 'cover' ? 'Drawing…' : 'Draw a cover'}</button>
      </div>
    </div>`;
  }

  buttons(dialog: Dialog<void>): unknown {
    const label = this.subject.tile ? (this.updates ? 'Update' : 'Publish') : 'Save';
    const isOff = this.busy !== '' || this.draft.name.trim() === '';
    return html`<button class="qz-btn is-large" @click=${() => dialog.close()}>Cancel</button>
      <button class="qz-btn is-main is-large" ?disabled=${isOff} @click=${() => this.submit(dialog)}>${label}</button>`;
  }

  /** One thing at a time; what fails is read in the dialog, which stays. */
  private async work(name: string, work: () => Promise<unknown>): Promise<void> {
    if (this.busy) return;
    this.busy = name;
    this.problem = '';
    this.dialog?.redraw();
    try {
      await work();
    } catch (error) {
      if (this.isOver) tellProblem(error);
      else this.problem = problemText(error);
    }
    this.busy = '';
    if (!this.isOver) this.dialog?.redraw();
  }

  private fill(): Promise<void> | undefined {
    const { tile, entry } = this.subject;
    const name = this.draft.name.trim();
    if (!name) return void display_ActionIndicator('Name the artifact first');
    return this.work('fill', async () => {
      const about = tile ? { ...tile.librarySource, ...(await shotOf(tile)) } : { artifactId: entry?.id };
      const { description, tags } = await this.library.writeCard({ name, purpose: this.draft.description.trim(), ...about });
      this.draft = { ...this.draft, ...(description && { description }), ...(tags && { tags: [...tags] }) };
    });
  }

  private drawCover({ id }: ArtifactEntry): Promise<void> {
    return this.work('cover', async () => {
      const entry = await this.library.generateSplash(id, this.look, this.sourceImage);
      if (entry) Object.assign(this.subject, { entry });
    });
  }

  private submit(dialog: Dialog<void>): Promise<void> {
    const { tile, entry } = this.subject;
    return this.work('publish', async () => {
      const details = { ...this.draft, name: this.draft.name.trim() };
      const source = tile && { ...tile.librarySource, ...(await shotOf(tile)) };
      await this.library.publish(details, this.updates ? entry?.id : undefined, source);
      dialog.close();
      display_ActionIndicator(tile ? `'${details.name}' is in the library` : 'Saved');
    });
  }
}

function shotOf(tile: QZ_Artifact_ID): Promise<{ readonly shot?: string }> {
  return new Promise((resolve) => tile.captureLiveShot((shot) => resolve(shot && shot.length < longestShot ? { shot } : {})));
}

const widest = 1280;

/** The picture as a JPEG that is no wider than a cover. */
export async function shrunk(file: Blob): Promise<string> {
  const picture = await createImageBitmap(file);
  const scale = Math.min(1, widest / picture.width);
  const canvas = document.createElement('canvas');
  Object.assign(canvas, { width: Math.round(picture.width * scale), height: Math.round(picture.height * scale) });
  canvas.getContext('2d')?.drawImage(picture, 0, 0, canvas.width, canvas.height);
  return canvas.toDataURL('image/jpeg', 0.85);
}
