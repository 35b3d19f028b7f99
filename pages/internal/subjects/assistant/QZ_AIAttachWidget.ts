import { html, nothing, render } from 'lit';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { pickFiles } from '#common/utils/pick-files.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { type MenuItem, openMenu } from '#common/widgets/menu.ts';
import { attachmentChip, shortName } from './Attachment.ts';

/** The largest sizes of attached files, in bytes. */
export interface AttachLimits {
  readonly image: number;
  readonly pdf: number;
  readonly text: number;
}

/** What the service takes along with a question. */
const usualLimits: AttachLimits = { image: 10 * 2 ** 20, pdf: 5 * 2 ** 20, text: 500 * 2 ** 10 };

export interface Pending {
  readonly file: File;
  readonly kind: 'image' | 'doc';
  readonly name: string;
}

interface AttachOptions {
  readonly buttonContainer: HTMLElement;
  /** The element that shows the name of the attached file. */
  readonly indicatorContainer?: HTMLElement;
  /** The field for the prompt. */
  readonly input?: () => HTMLInputElement | HTMLTextAreaElement | null;
  readonly features: { readonly attachFiles?: boolean; readonly webSearch?: boolean };
  readonly limits?: AttachLimits;
  onAttachmentChange?(state: Pending): void;
}

const accept = 'image/*,.txt,.md,.csv,.json,.html,.htm,.xml,.rtf,.log,.yaml,.yml,.pdf';

/** A plus beside a prompt: one file goes along with it, or a search of the web. */
export class QZ_AIAttachWidget {
  static readonly WEB_SEARCH_TOKEN = '(search the web)';
  private pending: Pending | null = null;
  private isMounted = false;

  constructor(private readonly options: AttachOptions) {}

  mount(): void {
    if (this.isMounted) return;
    this.isMounted = true;
    const open = ({ currentTarget }: Event) => openMenu(currentTarget as HTMLElement, this.items);
    render(toolButton('Add', 'plus', open), this.options.buttonContainer);
  }

  /** A host that draws itself anew ends its widget, and mounts another. */
  destroy(): void {
    if (!this.isMounted) return;
    this.isMounted = false;
    this.clearPending();
    render(nothing, this.options.buttonContainer);
  }

  getPending(): Pending | null {
    return this.pending;
  }

  clearPending(): void {
    this.pending = null;
    this.showPending();
  }

  /** Takes the place of the file before it. The user is told why one cannot go along. */
  attach(file: File): void {
    const { options } = this;
    const refusal = attachmentRefusal(file, options.limits);
    if (refusal) {
      display_ActionIndicator(refusal);
      return;
    }
    this.pending = { file, kind: kindOf(file) === 'image' ? 'image' : 'doc', name: file.name };
    this.showPending();
    options.input?.()?.focus();
    options.onAttachmentChange?.(this.pending);
  }

  /** Once, at the end of what is written. */
  searchWeb(): void {
    const input = this.options.input?.();
    if (!input) return;
    const { WEB_SEARCH_TOKEN: token } = QZ_AIAttachWidget;
    input.focus();
    if (input.value.includes(token)) return;
    input.value += (/\S$/.test(input.value) ? ' ' : '') + token;
    input.setSelectionRange(input.value.length, input.value.length);
    input.dispatchEvent(new Event('input', { bubbles: true }));
  }

  private get items(): MenuItem[] {
    const { attachFiles, webSearch } = this.options.features;
    const pick = async () => {
      const [file] = await pickFiles({ accept });
      if (file && this.isMounted) this.attach(file);
    };
    return [
      attachFiles && {
        label: 'Attach Files',
        icon: 'paperclip',
        run: () => void pick(),
        hint: 'Documents or images: PDF, text, screenshots, diagrams',
      },
      'line',
      webSearch && {
        label: 'Search The Web',
        icon: 'world',
        run: () => this.searchWeb(),
        hint: `Adds "${QZ_AIAttachWidget.WEB_SEARCH_TOKEN}" to your message`,
      },
    ];
  }

  private showPending(): void {
    const { pending, options } = this;
    if (!options.indicatorContainer) return;
    const remove = (event?: Event) => {
      event?.stopPropagation();
      this.clearPending();
    };
    const chip = pending && {
      ...({ icon: pending.kind === 'image' ? 'photo' : 'file-text', name: shortName(pending.name) } as const),
      fields: () => ({}),
    };
    render(chip ? html`${attachmentChip(chip, remove)}` : nothing, options.indicatorContainer);
  }
}

function kindOf({ name, type }: File): keyof AttachLimits | undefined {
  if (type.startsWith('image/')) return 'image';
  if (type === 'application/pdf' || /\.pdf$/i.test(name)) return 'pdf';
  const isText = /^text\/|^application\/(json|xml|xhtml\+xml)$/.test(type) || /\.(md|txt|csv|json|xml|html?|rtf|log|ya?ml)$/i.test(name);
  return isText ? 'text' : undefined;
}

const named: Readonly<Record<keyof AttachLimits, string>> = { image: 'Image', pdf: 'PDF', text: 'Document' };

/** The reason why a file cannot go along with a prompt. */
export const attachmentRefusal = (file: File, limits = usualLimits): string | undefined =>
  kindOf(file) ? tooLarge(file, limits) : 'Unsupported file. Pick an image, text, or PDF.';

/** The reason why a file is too large, for a composer that says itself which files it reads. */
export function tooLarge(file: File, limits = usualLimits): string | undefined {
  const kind = kindOf(file);
  return kind && overLimit(kind, file.size, limits);
}

/** The reason why so many bytes are too many for a file of this kind. */
export function overLimit(kind: keyof AttachLimits, bytes: number, { [kind]: limit } = usualLimits): string | undefined {
  if (bytes <= limit) return undefined;
  const size = limit < 2 ** 20 ? `${Math.floor(limit / 2 ** 10)}KB` : `${Math.floor(limit / 2 ** 20)}MB`;
  return `${named[kind]} too large. Maximum size is ${size}.`;
}
