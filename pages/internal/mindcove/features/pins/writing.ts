import { QZ_FeedbackManager } from '#common/managers.ts';
import { pictureAddress } from '#common/media/picture-address.ts';
import { tellProblem } from '#common/problems.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { fetchFromService, uploadFile } from '#common/remote.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { quotedWords } from '#common/utils/text.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { PinPlace } from '#contract/managers/QZ_FeedbackManager.ts';
import { getLogMessage, type LogData, type LogType } from '#contract/notices/log-messages.ts';
import { type MediaType, mediaFormats, type PinEntry, recordingFileOf } from '#contract/records/PinEntry.ts';
import type { MediaPin } from '#editor/components/pins/MediaPin.ts';
import type { Pin } from '#editor/components/pins/Pin.ts';
import type { QZ_ReactionComp } from '#editor/components/pins/QZ_ReactionComp.ts';
import { ThreadPin } from '#editor/components/pins/ThreadPin.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { findMentions } from '#subjects/mentions/mentions.ts';
import type { PinController } from './PinController.ts';
import type { PinDialog } from './PinState.ts';
import type { Take } from './Recorder.ts';

type Content = Pick<PinEntry, 'id' | 'message' | 'duration'>;

const user = () => QZ_UserSession.getUser();

/** Writes the comments of a pin, to the board and to the service. */
export const pinWritingOperations = {
  get projectId(): string {
    return this.editor.projectObj?.id ?? '';
  },

  async postComment(): Promise<void> {
    const { dialog, currentComp: pin } = this;
    // Enter for the next comment may come while the one before is still posted.
    await dialog?.underWay;
    const typed = dialog?.box.text ?? '';
    if (!dialog || !pin || !typed.trim()) return;
    await this.whileBusy(async () => {
      await this.addEntry(pin, { id: guidGenerator(), message: typed.trim() });
      // It may have been closed and opened again.
      const { box } = this.dialog?.cid === pin.cid ? this.dialog : dialog;
      box.text = box.text.replace(typed, '');
      this.drafts.delete(pin.cid);
    }, dialog);
  },

  async postTake(pin: MediaPin, { id, file, poster, duration }: Take, signal: AbortSignal): Promise<void> {
    const fields = { projectid: this.projectId, pageid: this.editor.page?.eid ?? '', cid: pin.cid, commentid: id };
    const send = (type: MediaType, content: Blob) =>
      uploadFile('media-upload', { ...fields, type }, new File([content], `${type}.${mediaFormats[type]}`), signal);
    await Promise.all([send(pin.medium, file), poster && send('thumbnail', poster)]);
    await this.addEntry(pin, { id, message: '', duration });
  },

  async resolve(pin: ThreadPin, resolved: boolean): Promise<void> {
    const { cid } = pin;
    const { dialog } = this;
    // What was just written may still be on its way, and the user may leave meanwhile.
    await dialog?.underWay;
    return this.whileBusy(async () => {
      const { EDITOR } = this.editor;
      const place = EDITOR ? undefined : this.placeOf(pin);
      const time = this.hasWitness ? await QZ_FeedbackManager.resolvePin(user(), this.projectId, cid, resolved, place) : undefined;
      const present = this.pinOf(cid);
      if (EDITOR && present instanceof ThreadPin) present.setResolved(resolved, time);
    }, dialog);
  },

  /** A user has one reaction: a second press takes it back. */
  addReactionHandler(pin: Pin): Promise<void> {
    const { ownEntries } = pin;
    if (ownEntries.length > 0) return this.deleteEntries(pin, ownEntries);
    return this.whileBusy(async () => {
      if (await this.addEntry(pin, { id: guidGenerator() })) display_ActionIndicator('Added new Reaction');
    });
  },

  async changeReaction(pin: QZ_ReactionComp, path: string): Promise<void> {
    const isOther = path !== pin.reactionType;
    if (
      isOther &&
      pin.entries.length > 0 &&
      !(await confirm('Note: This will reset the reaction counter. Continue ?', { action: 'Continue' }))
    )
      return;
    if (isOther) {
      pin.tell({ reactionJson: '{}', reactionCount: 0 });
      QZ_ChangeManager.edit([pin], () => Object.assign(pin, { reactionType: path }));
      this.editor.saveUnasked();
    }
    this.showReactionPicker(false);
  },

  deleteEntries(pin: Pin, entries: readonly PinEntry[]): Promise<void> {
    return this.whileBusy(async () => {
      const others = pin.entries.filter(({ id }) => !entries.some((entry) => entry.id === id));
      const { EDITOR } = this.editor;
      if (!EDITOR) for (const { id } of entries) await QZ_FeedbackManager.removePinEntry(user(), this.projectId, id, this.placeOf(pin));
      const isStored = !EDITOR || (await this.store(pin, others));
      if (isStored && pin.list === 'reactions') display_ActionIndicator('Removed Reaction');
    });
  },

  deleteMediaFeedback({ cid }: MediaPin): void {
    const { projectObj, page } = this.editor;
    if (qz_main.FILEMODE || !projectObj || !page) return;
    // Should this fail, the recording stays with the service, and nothing shows it.
    QZ_FeedbackManager.deleteBoardFeedback(user(), projectObj.id, projectObj.company, page.eid, cid).catch(console.warn);
  },

  /** Nothing when the recording cannot be had. The user is proved by a header, so that no address holds the credential. */
  async getSignedUrl(type: MediaType, commentid: string): Promise<string | undefined> {
    if (qz_main.fileProjDir) return pictureAddress(recordingFileOf(commentid, type));
    const { projectObj, page } = this.editor;
    const place = { projectid: this.projectId, clientid: projectObj?.company ?? '', pageid: page?.eid ?? '' };
    const query = new URLSearchParams({ ...place, commentid, type, format: mediaFormats[type], userid: user().username ?? '' });
    try {
      const { status, url, message } = await (await fetchFromService(`media-url?${query}`)).json();
      if (status === 'success' && url) return new URL(url, QZ_Global.serverURL()).href;
      console.warn('Failed to get signed URL:', message);
    } catch (error) {
      console.warn('Error requesting signed URL:', error);
    }
    return undefined;
  },

  /** Asks the service about the authors of what the dialog shows, once for each state of it. */
  async checkAuthors(pin: Pin): Promise<void> {
    const { dialog } = this;
    const entries = pin instanceof ThreadPin && pin.resolved ? [...pin.entries, pin.resolution] : pin.entries;
    const checked = JSON.stringify(entries);
    if (!dialog || dialog.checked === checked || entries.length === 0 || !(this.hasWitness || qz_main.PUBLIC)) return;
    dialog.checked = checked;
    const forged = await QZ_FeedbackManager.findForgedEntries(user(), this.projectId, JSON.parse(checked)).catch(() => dialog.forged);
    if (dialog.checked === checked) dialog.forged = forged;
    this.editor.redraw();
  },

  /** False while it is on the board of this window only, which the user is told. */
  async addEntry(pin: Pin, content: Content): Promise<boolean> {
    const { EDITOR } = this.editor;
    if (this.ownPins.has(pin.cid)) return this.postOwnPin(pin, content);
    const entry = await this.entryOf(content, EDITOR ? undefined : this.placeOf(pin));
    const present = this.pinOf(pin.cid);
    if (!present) throw new Error('The pin was deleted meanwhile.');
    const isStored = !EDITOR || (await this.store(present, [...present.entries, entry]));
    if (pin.list === 'comments') void this.tellWorkspace(present, entry);
    return isStored;
  },

  /** Makes an entry, which the service vouches for where it can. With a place it also puts it on the board. */
  async entryOf(content: Content, place?: PinPlace): Promise<PinEntry> {
    if (this.hasWitness) return QZ_FeedbackManager.addPinEntry(user(), this.projectId, content, place);
    const { firstName, lastName, company: clientid, username } = user();
    return { ...content, createDate: new Date().toISOString(), firstName, lastName, clientid, username } as PinEntry;
  },

  /** The room then brings the pin that everybody has, in the place of this one. */
  async postOwnPin(pin: Pin, content: Content): Promise<true> {
    const { cid, x, y } = pin;
    const { pageid } = this.placeOf(pin);
    const entry = await QZ_FeedbackManager.addPin(user(), this.projectId, content, { pageid, cid, x, y });
    this.ownPins.delete(cid);
    this.storeOwnPins();
    void this.tellWorkspace(pin, entry);
    return true;
  },

  async store(pin: Pin, entries: readonly PinEntry[]): Promise<boolean> {
    pin.setEntries(entries);
    return qz_main.FILEMODE || this.editor.saveProject();
  },

  placeOf({ cid, list }: Pin): PinPlace {
    return { pageid: this.editor.page?.eid ?? '', cid, list };
  },

  /** The members are alerted, and their alert leads to the pin. A member who is mentioned reads that, and the words. */
  async tellWorkspace(pin: Pin, { id, message }: PinEntry): Promise<void> {
    const { editorNotices, logController } = qz_main;
    const { projectObj, page } = this.editor;
    if (!editorNotices || !projectObj || !page) return;
    const logcmd = pin.entries.some((entry) => entry.id !== id) ? 'ADD-COMMENT-REPLY' : 'ADD-COMMENT';
    const logdata = {
      projectid: projectObj.id,
      projectname: projectObj.title,
      pageid: page.eid,
      feedbackid: pin.cid,
      words: quotedWords(message),
    };
    const members = await editorNotices.getCollaborators();
    const mentioned = findMentions(message ?? '', this.candidates);
    const others = members.filter((member) => !mentioned.includes(member.toLowerCase()));
    const alert = (type: LogType, collaborators: string[], data: LogData, except?: string[]) => {
      const messageStr = getLogMessage(type, data);
      if (collaborators.length === 0) return;
      editorNotices.notification_sync({ collaborators, except, logcmd: type, logdata: data, messageStr });
      logController?.logSpaceAction(type, messageStr, data, collaborators, except);
    };
    alert(logcmd, others, logdata, mentioned);
    alert('ADD-MENTION', mentioned, logdata);
  },

  /** One thing at a time; what fails is told. */
  async whileBusy(work: () => Promise<void>, begunIn?: PinDialog | null): Promise<void> {
    const dialog = begunIn ?? this.dialog;
    if (!dialog || dialog.underWay) return;
    dialog.underWay = work().catch(tellProblem);
    await dialog.underWay;
    dialog.underWay = null;
    this.editor.redraw();
  },
} satisfies ThisType<PinController>;
