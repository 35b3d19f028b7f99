import { html, nothing, render } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import { focusByArrow } from '#common/widgets/lists/arrow-keys.ts';
import { closePopover, openPopover } from '#common/widgets/popover.ts';
import { matchesSearch } from '#contract/search.ts';

export interface PickerChoice {
  label: string;
  icon: IconName;
  isCurrent?: boolean;
  run(): unknown;
}

interface PickerOptions {
  title: string;
  search: string;
  /** Said when there is no choice at all. */
  none?: string;
  /** The choices are a grid of their icons, so many in a row. */
  columns?: number;
  /** What the text asks for by itself, such as an address; it stands before the choices. */
  typed?: (text: string) => PickerChoice | undefined;
  /** A button beside the title. */
  extra?: Pick<PickerChoice, 'label' | 'run'>;
}

/** A popover of choices that a field filters. Enter takes the first; the list keeps its height meanwhile. */
export function openPicker(
  anchor: HTMLElement,
  choices: PickerChoice[],
  { title, search, none, columns, typed, extra }: PickerOptions,
): void {
  const element = Object.assign(document.createElement('div'), { className: 'qz-popover qzWSPop', role: 'dialog', ariaLabel: title });
  const choose = (choice: Pick<PickerChoice, 'run'>) => () => {
    closePopover(anchor);
    void choice.run();
  };
  const button = (choice: PickerChoice) =>
    columns
      ? html`<button class="qz-tool" aria-label=${choice.label} aria-pressed=${Boolean(choice.isCurrent)} @click=${choose(choice)}>${icon(choice.icon)}</button>`
      : html`<button class="qz-row" aria-current=${choice.isCurrent ? 'true' : nothing} @click=${choose(choice)}>
          ${icon(choice.icon)}<span class="qz-clip">${choice.label}</span>
        </button>`;
  const useKey = (event: KeyboardEvent) => {
    if (event.key !== 'Enter' && event.key !== 'ArrowDown') return;
    event.preventDefault();
    list().querySelector('button')?.[event.key === 'Enter' ? 'click' : 'focus']();
  };
  const list = () => element.querySelector('.qz-scroll') as HTMLElement;
  const draw = (text: string) => {
    const wanted = text.trim();
    const shown = [typed?.(wanted) ?? [], choices.filter(({ label }) => matchesSearch(label, wanted))].flat();
    const filter = ({ target }: Event) => draw((target as HTMLInputElement).value);
    const field = html`<label class="qz-field">${icon('search')}<input autofocus ?data-passing=${!typed} aria-label=${search} placeholder=${search} @input=${filter} @keydown=${useKey} /></label>`;
    render(
      html`<header class="qz-line">
          <h2 class="qz-heading qz-grow qz-clip">${title}</h2>
          ${extra ? html`<button class="qz-btn is-plain" @click=${choose(extra)}>${extra.label}</button>` : nothing}
        </header>
        ${choices.length > 0 ? field : nothing}
        <div class="qz-scroll ${columns ? 'is-grid' : ''}" style="--columns: ${columns ?? 1}" @keydown=${(event: KeyboardEvent) => focusByArrow(event, columns ?? 1)}>
          ${shown.map(button)}${shown.length === 0 ? html`<p class="qz-quiet qzWSIconEmpty">${choices.length > 0 ? 'No matches' : none}</p>` : nothing}
        </div>`,
      element,
    );
  };
  draw('');
  if (openPopover(anchor, element)) list().style.height = `${list().offsetHeight}px`;
}
