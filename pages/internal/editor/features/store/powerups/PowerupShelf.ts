import { matchesSearch } from '#contract/search.ts';
import './powerups.css';
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import type { QZ_Powerup } from '#common/records/catalogue.ts';
import { card } from '#common/widgets/card.ts';
import { emptyState } from '#common/widgets/empty-state.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { powerupCategories } from '#contract/records/PowerupRecord.ts';
import type { PowerupStoreController } from './PowerupStoreController.ts';

type State = 'loading' | 'failed' | 'ready';

/** The power-ups as the store shows them: all, or the latest in its first view. */
export class PowerupShelf {
  category = 'all';
  private state: State = 'loading';

  constructor(
    readonly store: PowerupStoreController,
    private readonly openPage: (powerup: QZ_Powerup) => void,
    private readonly redraw: () => void,
  ) {}

  async list(isFirstView: boolean): Promise<void> {
    this.state = 'loading';
    this.redraw();
    const { store } = this;
    this.state = (await (isFirstView ? store.listLatestPowerups() : store.fetchPowerupData())) ? 'ready' : 'failed';
    this.redraw();
  }

  /** The categories that have a power-up. */
  get categories(): Record<string, string> {
    const all = this.store.powerupStoreCollection ?? [];
    const used = powerupCategories.filter((name) => all.some(({ category }) => category.includes(name)));
    return { all: 'All', ...Object.fromEntries(used.map((name) => [name, name])) };
  }

  /** A power-up may be under several, which its `category` names. */
  loadCategory(category: string): void {
    this.category = category;
    this.redraw();
  }

  draw(isFirstView: boolean, searchText: string): unknown {
    const { state, store, category } = this;
    if (state === 'loading') return html`<div class="store-status">${busyLine('Loading')}</div>`;
    const again = html`<button class="qz-btn" @click=${() => this.list(isFirstView)}>Try again</button>`;
    if (state === 'failed') return emptyState('The power-ups could not be loaded', { icon: 'plug', actions: again });
    const words = searchText.toLowerCase().split(/\s+/).filter(Boolean);
    const isFound = ({ name, description, category }: QZ_Powerup) =>
      words.every((word) => matchesSearch(`${name} ${description} ${category}`, word));
    const all = (isFirstView ? store.powerupStoreDiscoverCollection : store.powerupStoreCollection) ?? [];
    const shown = all.filter(
      (powerup) => isFound(powerup) && (isFirstView || searchText || category === 'all' || powerup.category.includes(category)),
    );
    if (shown.length === 0) return html`<p class="store-status qz-quiet">${searchText ? 'No Results' : 'No Items Found'}</p>`;
    return html`<div class="qz-cards ${isFirstView ? 'qzLatestPowerupList' : ''}">${shown.map((powerup) => this.card(powerup))}</div>`;
  }

  private card(powerup: QZ_Powerup): unknown {
    const { id, name, description, thumbnailURL, iconURL } = powerup;
    const content = {
      name,
      detail: description,
      picture:
        thumbnailURL || html`<span class="store-stand-in">${iconURL ? html`<img src=${iconURL} alt="" />` : icon('plug', 'large')}</span>`,
      tools: installButton(this.store, powerup),
    };
    return html`<div id="qzPowerupItem${id}" class="store-card">${card(content, () => this.openPage(powerup))}</div>`;
  }
}

/** Opens what the project has already. */
export function installButton(store: PowerupStoreController, { id, name }: QZ_Powerup, isLarge = false): unknown {
  const { powerupController } = qz_main;
  const isInstalled = powerupController?.getInstalledPowerupObj(id) !== undefined;
  if (!isInstalled && !qz_main.editorController?.EDITOR) return nothing;
  const open = () => {
    qz_main.storeController?.closeStore();
    powerupController?.openInPanel(id);
  };
  const press = (event: Event) => (isInstalled ? open() : store.installPowerup(event, id));
  return html`<button class="qz-btn ${isLarge ? 'is-main is-large' : ''}" aria-label="${isInstalled ? 'Open' : 'Install'} ${name}" @click=${press}>
    ${isInstalled ? 'Open' : 'Install'}
  </button>`;
}
