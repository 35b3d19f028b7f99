/*
 * Edits a draft of an item's link settings and saves it as a whole. The fields write into the
 * draft, and the capabilities of the item decide which of them are drawn. Saving checks the slug
 * and the key, asks the user where that has not been done, runs the given preparation, stores the
 * link and closes. An error on the way leaves the box open with the draft in it.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { ref } from 'lit/directives/ref.js';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { checkBox, dropDown } from '#common/widgets/fields/choices.ts';
import type { LinkSettings } from '#contract/sharing.ts';
import { itemLinkURL, linkPrefix, publicSlug } from './addresses.ts';
import { askForLink } from './ask-for-link.ts';
import { checkSlug, linkCaps, saveItemLink } from './links.ts';
import { addressWarning, errorLine, reveal, Steps, sharingField, tellLive } from './parts.ts';
import type { Wording } from './wording.ts';

/**
 * Serves as the choices of the drop-down and as the list of views that the constructor accepts.
 */
const views = { page: 'First page', grid: 'All pages', map: 'Site map', workflow: 'Workflow', comments: 'Comments', docs: 'Documents' };

/** The slug, the opening view, the permissions and the key of an item's link, whose permissions are loaded. */
export class LinkEditor {
  /**
   * Typing changes only this copy, so Cancel has nothing to undo on the item.
   */
  private readonly draft: LinkSettings;
  private readonly steps: Steps;
  private enableKey: boolean;

  constructor(
    private readonly item: QZ_Project,
    private readonly words: Wording,
    private readonly redraw: () => void,
    private readonly close: () => void,
    /** Runs before there is a link that the user has already been asked about. */
    private readonly begin?: () => Promise<unknown>,
  ) {
    const { urlview, enableExport, enableComments, enableDocs, publicLinkKey } = item;
    // A view that is not among the choices becomes "page"; hasOwn also turns away inherited names
    // such as "toString". The three permissions count as granted unless they are exactly false, so
    // undefined shows as ticked.
    this.draft = {
      slug: publicSlug(item),
      urlview: Object.hasOwn(views, urlview) ? urlview : 'page',
      key: publicLinkKey ?? '',
      enableExport: enableExport !== false,
      enableComments: enableComments !== false,
      enableDocs: enableDocs !== false,
    };
    // Kept apart from the key, so that switching protection off and on again brings back the key
    // that was typed.
    this.enableKey = item.enablePublicEncrypt;
    this.steps = new Steps(redraw);
  }

  draw(): TemplateResult {
    const { item, steps } = this;
    const { canSlug, canView, canExport, canComments, canDocs, hasOptions } = linkCaps(item);
    const submit = () => void this.save();
    const protect = (isOn: boolean) => {
      this.enableKey = isOn;
      this.redraw();
    };
    return html`<div class="sharing-box" ${ref(reveal)}>
      ${canSlug ? sharingField('URL slug', { ...this.edits('slug'), submit, prefix: linkPrefix(item) }) : nothing}
      ${item.share ? addressWarning(publicSlug(item), this.draft.slug) : nothing}
      ${canView ? html`<div class="qz-line"><span class="qz-grow">Opens on</span>${dropDown<string>('Opens on', this.edits('urlview'), views)}</div>` : nothing}
      <div class="sharing-options">
        ${canExport ? checkBox('Allow export', this.edits('enableExport')) : nothing}
        ${canComments ? checkBox('Allow comments', this.edits('enableComments')) : nothing}
        ${canDocs ? checkBox('Show documents', this.edits('enableDocs')) : nothing}
        ${hasOptions ? checkBox('Protect with key', { value: this.enableKey, write: protect }) : nothing}
      </div>
      ${this.enableKey ? html`<div ${ref(reveal)}>${sharingField('Key', { ...this.edits('key'), submit })}</div>` : nothing}${errorLine(steps.problem)}
      <div class="qz-line">
        ${canSlug ? html`<button class="qz-btn is-plain" @click=${() => this.edits('slug').write(item.id)}>Reset slug</button>` : nothing}
        <span class="qz-grow"></span>
        <button class="qz-btn" @click=${this.close}>Cancel</button>
        <button class="qz-btn is-main" ?disabled=${steps.isRunning} @click=${submit}>${item.share ? 'Update link' : 'Create link'}</button>
      </div>
    </div>`;
  }

  private save(): Promise<void> {
    const { draft, enableKey } = this;
    const slug = draft.slug.trim();
    return this.steps.run(async () => {
      // No question, and no move of a private board, for an address that is refused.
      checkSlug(slug, this.words);
      // A key of blanks is trimmed to nothing and refused. With protection off an empty key is
      // saved, whatever the draft still holds.
      const key = enableKey ? draft.key.trim() : '';
      if (enableKey && !key) throw new Error('Enter a key, or turn off Protect with key.');
      // The question is for a first link only. When begin is given, the user has answered already.
      // Any answer but "create" leaves the box open and the item unchanged.
      if (!this.item.share && !this.begin && (await askForLink(this.item, draft)) !== 'create') return;
      // Must finish before the link is saved. If it rejects, nothing is saved.
      if (!this.item.share) await this.begin?.();
      // The trimmed slug and the checked key stand after the draft, so they override its raw
      // values.
      await saveItemLink(this.item, { ...draft, slug, key }, this.words);
      tellLive(itemLinkURL(this.item), this.words);
      this.close();
    });
  }

  private edits<Name extends keyof LinkSettings>(name: Name) {
    const write = (value: LinkSettings[Name]) => {
      this.draft[name] = value;
      // The problem belonged to the earlier values, so any edit removes it.
      this.steps.problem = '';
      this.redraw();
    };
    return { value: this.draft[name], write };
  }
}
