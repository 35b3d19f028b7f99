/*
 * Draws the power-up panel with lit and carries out what its rows and menus ask for.
 * `panelContent` starts the first load and then shows either the open power-up or the list, which
 * has a pinned and an installed part. Selection, search text, the loaded collection and the last
 * problem live on the controller, and the handlers change them and ask the editor to redraw.
 * Sorting and uninstalling are sent to the service, and co-editors are told once it has accepted
 * them.
 */
import { html, nothing, type TemplateResult } from 'lit';
import { repeat } from 'lit/directives/repeat.js';
import { icon } from '#common/icons.ts';
import { QZ_PowerupManager } from '#common/managers.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Powerup } from '#common/records/catalogue.ts';
import { searchField, toolButton } from '#common/widgets/controls.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { sortable } from '#common/widgets/lists/sortable.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { skeleton } from '#common/widgets/progress.ts';
import { confirm } from '#common/widgets/questions.ts';
import { matchesSearch } from '#contract/search.ts';
import type { PowerupController } from './PowerupController.ts';

/** The panel: the list of the project's power-ups, or the open one with the others above it. */
export const powerupViewOperations = {
  panelTools(): unknown {
    const { selectedPowerup: open } = this;
    // A project opened as a local file gets no tools, in line with the notice that `panelContent`
    // shows for it.
    if (qz_main.FILEMODE) return nothing;
    const enlarge = open && toolButton('Open in a dialog', 'arrows-maximize', () => this.openModal(open, { isResizable: true }));
    return [
      enlarge ?? nothing,
      this.editor.EDITOR ? toolButton('Add power-ups', 'plus', () => this.openPowerupStoreFromEditor()) : nothing,
    ];
  },

  panelContent(): unknown {
    const text = 'They keep their data with the service. A board that lies there can have them.';
    if (qz_main.FILEMODE) return emptyState('Not for a local file', { icon: 'plug', text });
    // Loading starts from drawing, so the check for `problem` matters: without it, each redraw
    // after a failure would ask the service again. After a failure the user starts the next
    // attempt with “Try again”.
    if (!this.installedPowerupsCollection && !this.problem) void this.getInstalledPowerups();
    return this.selectedPowerup ? this.openScreen(this.selectedPowerup) : this.listScreen();
  },

  async openPowerupStoreFromEditor(): Promise<void> {
    // Without a store controller, nothing happens.
    await (await this.editor.use('powerupStoreController'))?.openPowerupStore();
  },

  /** The top menu has the icons of all that are offered now. */
  openScreen(open: QZ_Powerup): TemplateResult {
    // The frame may not exist yet; the screen below is then drawn empty.
    const frame = this.frames.get('sidebar');
    const one = (powerup: QZ_Powerup) =>
      html`<button class="qz-tool" title=${powerup.name} aria-pressed=${powerup.id === open.id} @click=${() => this.openInPanel(powerup.id)}>
        ${iconOf(powerup)}
      </button>`;
    // The way back is labelled after where the user came from: the images or the full list.
    return html`<div id="qzPowerupTopMenu" class="powerup-top">
        ${toolButton(this.powerupFromImageSection ? 'Images' : 'All power-ups', 'chevron-left', () => this.goBackImageHandler())}
        <div id="qzInstalledPowerupTopMenu" role="group" aria-label="Power-ups">${repeat(this.listedPowerups, ({ id }) => id, one)}</div>
      </div>
      <div id="qzPowerupDataScreen_${open.id}" class="powerup-screen">${frame?.element}</div>`;
  },

  listScreen(): unknown {
    const { installedPowerupsCollection: all, problem, editor } = this;
    const again = html`<button class="qz-btn" @click=${() => this.getInstalledPowerups()}>Try again</button>`;
    // No collection means not loaded or failed; an empty one means loaded with nothing installed.
    // The two must stay apart, or a running load would look like an empty project.
    if (!all)
      return problem ? emptyState('The power-ups could not be loaded', { icon: 'plug', text: problem, actions: again }) : skeleton(4);
    const add = html`<button class="qz-btn is-main" @click=${() => this.openPowerupStoreFromEditor()}>Open the store</button>`;
    const text = editor.EDITOR
      ? 'Small applications that work with this project. The store has some.'
      : 'Who edits this project can add some.';
    // Only an editor is offered the store; others get the text alone.
    if (all.length === 0) return emptyState('No power-ups yet', { icon: 'plug', text, actions: editor.EDITOR ? add : undefined });
    const find = (search: string) => {
      // The search text is kept on the controller, so it outlives the redraw that it causes.
      this.search = search;
      editor.redraw();
    };
    return html`<div id="qzPowerupListScreen" class="powerup-lists qz-scroll">
      <div class="qz-side-tools">${searchField('Search power-ups', { value: this.search, write: find })}</div>
      ${this.search.trim() ? nothing : this.pinnedList()}${this.installedList(all)}
    </div>`;
  },

  pinnedList(): unknown {
    // A pin can outlast its power-up or belong to one whose mode is not listed now. Such pins are
    // skipped here but stay in the section.
    const shown = this.pinnedPowerups.flatMap(({ id }) => {
      const powerup = this.getInstalledPowerupObj(id);
      return powerup && this.isListed(powerup.mode) ? powerup : [];
    });
    if (shown.length === 0) return nothing;
    // `from` and `to` count the shown rows only, and skipped pins would shift them. They are
    // therefore turned into ids, which the handler looks up among all pins. A position outside the
    // list becomes an empty id, which no pin has, so nothing moves.
    const reorder = (from: number, to: number) => this.sortPowerupPinnedHandler(shown[from]?.id ?? '', shown[to]?.id ?? '');
    const rows = repeat(
      shown,
      ({ id }) => id,
      (powerup) => html`<li class="qzPowerupPinnedItem">${this.row(powerup)}</li>`,
    );
    // Only those with the right to manage can drag the rows; the handler checks the same right
    // again.
    const list = this.editor.rights.mayManage
      ? html`<ul id="qzPowerupPinnedItemList" ${sortable(reorder)}>${rows}</ul>`
      : html`<ul id="qzPowerupPinnedItemList">${rows}</ul>`;
    return html`<h3 class="qz-group-head is-label">Pinned</h3>${list}`;
  },

  /** Draws the list of installed power-ups. Their order cannot be changed while a search leaves some out. */
  installedList(all: readonly QZ_Powerup[]): unknown {
    const term = this.search.trim();
    const shown = this.listedPowerups.filter(({ name }) => matchesSearch(name, term));
    // Tells a search without a match from a view for which no installed power-up is listed.
    if (shown.length === 0)
      return html`<p class="powerup-none qz-quiet" role="status">${term ? 'No power-up has this name.' : 'None of them is for this view.'}</p>`;
    const reorder = (from: number, to: number) => {
      // Positions among the shown rows are translated to positions in the full collection, so
      // hidden power-ups keep a place. With A, B, C, D and B hidden, moving row 0 to row 1 gives
      // `at` 0 and `next` 2, hence B, C, A, D, and the user sees C, A, D. `indexOf` compares
      // identity, so the list shown has to hold the same objects as the collection.
      const [at, next] = [all.indexOf(shown[from] as QZ_Powerup), all.indexOf(shown[to] as QZ_Powerup)];
      this.sortPowerupHandler(all.toSpliced(at, 1).toSpliced(next, 0, all[at] as QZ_Powerup));
    };
    const rows = repeat(
      shown,
      ({ id }) => id,
      (powerup) => html`<li>${this.row(powerup)}</li>`,
    );
    const canSort = this.editor.isEditing && !term;
    return html`<h3 class="qz-group-head is-label">Installed</h3>
      ${canSort ? html`<ul aria-label="Installed power-ups" ${sortable(reorder)}>${rows}</ul>` : html`<ul aria-label="Installed power-ups">${rows}</ul>`}`;
  },

  sortPowerupHandler(powerups: QZ_Powerup[]): void {
    // The records themselves are changed, counting from 1, before they are shown and sent.
    for (const [index, powerup] of powerups.entries()) powerup.sortorder = index + 1;
    this.installedPowerupsCollection = powerups;
    // The new order shows at once, without waiting for the service.
    this.editor.redraw();
    const { id = '' } = this.editor.projectObj ?? {};
    // Runs only after the service has saved the order, so that co-editors who load the list on
    // hearing of it find the new one.
    const told = () => qz_main.rtc?.announce('installedPowerups', {});
    QZ_PowerupManager.updatePowerupSortorder(QZ_UserSession.getUser(), powerups, id).then(told, tellProblem);
  },

  row(powerup: QZ_Powerup): TemplateResult {
    const { id, name, description } = powerup;
    // Decides whether the menu offers to pin or to unpin; both run `togglePin`.
    const isPinned = this.pinnedPowerups.some((pin) => pin.id === id);
    const showMenu = (event: MouseEvent) => {
      // Keeps the browser's own context menu from opening over this one.
      event.preventDefault();
      // One handler serves both ways in: a click on the dots opens the menu at that button, a
      // right click opens it where the pointer is.
      openMenu(event.type === 'click' ? (event.currentTarget as HTMLElement) : event, [
        { label: 'Open', icon: 'external-link', run: () => this.openInPanel(id) },
        { label: 'Open in a dialog', icon: 'arrows-maximize', run: () => void this.openModal(powerup, { isResizable: true }) },
        this.editor.EDITOR && {
          label: isPinned ? 'Unpin' : 'Pin',
          icon: isPinned ? 'pinned-off' : 'pin',
          run: () => this.togglePin(id),
        },
        this.editor.EDITOR && { label: 'Uninstall…', icon: 'trash', danger: true, run: () => void this.uninstall(powerup) },
      ]);
    };
    return html`<div class="qz-row powerup-row" @contextmenu=${showMenu}>
      <button title=${[name, description].filter(Boolean).join(': ')} @click=${() => this.openInPanel(id)}>${iconOf(powerup)}<span class="qz-clip">${name}</span></button>
      <button class="qz-tool is-small" aria-label="More for ${name}" @click=${showMenu}>${icon('dots')}</button>
    </div>`;
  },

  async uninstall({ id, name }: QZ_Powerup): Promise<void> {
    const detail = 'What it has stored in this project is deleted with it, for everybody.';
    // Nothing has been changed before this question, so declining needs no undoing.
    if (!(await confirm(`Uninstall “${name}”?`, { detail, action: 'Uninstall', danger: true }))) return;
    try {
      await QZ_PowerupManager.uninstallPowerup(QZ_UserSession.getUser(), id, this.editor.projectObj?.id ?? '');
    } catch (error) {
      // A failure ends here: the pin, the co-editors and the list are touched only after the
      // service has removed the power-up.
      return tellProblem(error);
    }
    // `togglePin` would add a pin where there is none, so it may be called only for a power-up
    // that is pinned.
    if (this.pinnedPowerups.some((pin) => pin.id === id)) this.togglePin(id);
    qz_main.rtc?.announce('installedPowerups', {});
    this.refreshSpaceHandler(id);
    // The list is loaded again from the service instead of cutting the entry out here.
    await this.getInstalledPowerups();
  },

  /** What was pinned of it leaves the workspaces. */
  refreshSpaceHandler(powerupId: string): void {
    // Without a project both ids fall back to empty texts.
    const { id = '', company: clientId = '' } = this.editor.projectObj ?? {};
    const project = { id };
    const collaborators = this.getRTCCollaboratorList();
    qz_main.editorNotices?.uninstallPowerupSync('uninstall_powerup', { collaborators, powerupId, clientId, project });
  },
} satisfies ThisType<PowerupController>;

/**
 * Power-ups without an image get the plug. The `alt` is empty because the button around the icon
 * already carries the name.
 */
const iconOf = ({ iconURL }: QZ_Powerup): unknown => (iconURL ? html`<img class="powerup-icon" src=${iconURL} alt="" />` : icon('plug'));
