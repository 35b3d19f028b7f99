/*
 * Binds the attach widget to one message field and turns the file waiting in it into the
 * attachment of a question. PersonaChat reads the attachment when it sends, and clears it only
 * once the question was accepted.
 */
import { toolButton } from '#common/widgets/controls.ts';
import { documentFields, nameOfFile, pictureFields } from '#editor/features/assistant/attaching.ts';
import type { Attachment } from '#subjects/assistant/Attachment.ts';
import type { ConversationView } from '#subjects/assistant/ConversationView.ts';
import { QZ_AIAttachWidget } from '#subjects/assistant/QZ_AIAttachWidget.ts';
import type { PersonaChat } from './PersonaChat.ts';

/** The tools around the message field of one view: a file that goes with the next question, the web, and what is selected. */
export class Composer {
  readonly attached = document.createElement('span');
  private readonly attaching = document.createElement('span');
  private readonly widget: QZ_AIAttachWidget;

  /**
   * The view comes as a function because PersonaChat builds boardComposer before its boardView is
   * set; passed directly it would be undefined.
   */
  constructor(
    private readonly chat: PersonaChat,
    view: () => ConversationView,
  ) {
    this.widget = new QZ_AIAttachWidget({
      buttonContainer: this.attaching,
      indicatorContainer: this.attached,
      input: () => view().box.field,
      features: { attachFiles: true, webSearch: true },
      onAttachmentChange: () => view().redraw(),
    });
    this.widget.mount();
  }

  get hasFile(): boolean {
    return this.widget.getPending() !== null;
  }

  /** The file as it goes with a question. */
  get attachment(): Attachment | null {
    const pending = this.widget.getPending();
    if (!pending) return null;
    const { file, kind } = pending;
    const isPicture = kind === 'image';
    const fields = isPicture ? pictureFields(this.chat, file) : documentFields(file);
    return { icon: isPicture ? 'photo' : 'file-text', name: nameOfFile(file), fields };
  }

  clear(): void {
    this.widget.clearPending();
  }

  /**
   * The span with the widget's button is one element, which can stand in one place only. Therefore
   * each view needs a Composer of its own.
   */
  tools(): unknown {
    return [
      this.attaching,
      toolButton('Share what is selected', 'focus-2', () => this.chat.shareBoardSelection()),
      this.chat.connectionsButton,
    ];
  }
}
