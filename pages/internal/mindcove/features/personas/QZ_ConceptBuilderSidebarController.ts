/*
 * Keeps live persona components in step with the records in one section of the project. A local
 * add, edit or delete goes through change(), which writes the section first, lets follow() carry
 * it into the live components and to the hearers, and then tells co-editors and marks the project
 * as changed. Components are made on demand by build(), and follow() afterwards writes into the
 * same objects, so whoever holds a persona sees the new values.
 */
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { confirm } from '#common/widgets/questions.ts';
import type { PersonaRow } from '#contract/personas.ts';
import {
  type PersonaValues,
  personaValues,
  type QZ_AIConceptBuilder_ID,
} from '#editor/components/workshop/persona/QZ_AIConceptBuilder_ID.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { changeSidebarPersonas, readSidebarPersonas, type SidebarRecord, sidebarSection } from '#editor/model/saved/sidebar-personas.ts';
import type { BoardController } from '../../canvas/BoardController.ts';

/** The personas that live in the dock alone. The project keeps them; each becomes a component once somebody talks with it. */
export class QZ_ConceptBuilderSidebarController {
  /** The personas by their `cid`. */
  private readonly live = new Map<string, QZ_AIConceptBuilder_ID>();

  constructor(
    private readonly editor: BoardController,
    /** Hear what becomes of one, here or with a co-editor. */
    private readonly hearers: Record<'changed' | 'part', (persona: QZ_AIConceptBuilder_ID) => void>,
  ) {}

  /**
   * Read anew from the section at each access, so a list taken before an await may be out of date
   * after it.
   */
  get records(): readonly SidebarRecord[] {
    return readSidebarPersonas(this.editor.projectSections.get(sidebarSection));
  }

  /** @public */
  getByCid(cid: string): QZ_AIConceptBuilder_ID | undefined {
    return this.live.get(cid);
  }

  getRecord(cid: string): SidebarRecord | undefined {
    return this.records.find((record) => record.cid === cid);
  }

  async enterByCid(cid: string): Promise<void> {
    // Does nothing when build() finds no record for the `cid`.
    await (await this.build(cid))?.enterChatMode();
  }

  /** Adds one of the library. */
  async createFromLibraryCb(row: PersonaRow, openAfter: boolean): Promise<void> {
    const [cid, eid] = [crypto.randomUUID(), crypto.randomUUID()];
    const owner = { ownerUserId: QZ_UserSession.getUser().username, ownerCid: cid };
    const defaults = { memoryEnabled: 'true', sharedMemory: 'false', showModelSelect: 'true' };
    // Later spreads win: a value from the library row replaces a default or an owner field of the
    // same name.
    this.change('upsert', { cid, eid, ...defaults, ...owner, ...textsOf(personaValues(row)) });
    if (openAfter) await this.enterByCid(cid);
  }

  /** Deletes a persona. Its memory goes first: if the service does not answer, the persona stays. */
  async deleteByCid(cid: string): Promise<void> {
    const record = this.getRecord(cid);
    if (!record || !this.editor.EDITOR) return;
    const name = record.characterName?.trim() || 'this Rozuduv Edidori';
    const question = `Delete ${name}? Its chat memory will be permanently removed. This cannot be undone.`;
    // The record is looked up again because a co-editor may have deleted it while the question was
    // open.
    if (!(await confirm(question, { action: 'Delete', danger: true })) || !this.getRecord(cid)) return;
    const memory = { cid, sharedMemory: this.getRecord(cid)?.sharedMemory === 'true' };
    const refusal = qz_main.rtc ? await qz_main.rtc.conceptBuilderCall(memory, 'resetmemory') : 'There is no connection.';
    // Any non-empty answer counts as a refusal and is shown as its reason; nothing has been
    // removed up to here.
    if (refusal) return display_ActionIndicator(`${name} was not deleted. ${refusal}`);
    const persona = this.live.get(cid);
    // Taken out before change() runs follow(), which would otherwise meet the persona without a
    // record and report its parting a second time.
    this.live.delete(cid);
    if (persona) this.hearers.part(persona);
    this.change('delete', { cid });
    display_ActionIndicator(`${name} deleted`);
  }

  /** The section has changed, by whomever. */
  follow(): void {
    const records = new Map(this.records.map((record) => [record.cid, record]));
    // Records without a live component are passed over; build() reads them when they are needed.
    // Deleting from a Map during its own iteration is allowed.
    for (const [cid, persona] of this.live) {
      const record = records.get(cid);
      if (record) this.hearers.changed(Object.assign(persona, valuesOf(record)));
      else {
        this.live.delete(cid);
        this.hearers.part(persona);
      }
    }
  }

  /** The component of one. */
  async build(cid: string): Promise<QZ_AIConceptBuilder_ID | undefined> {
    // Two calls may both wait here for the same `cid`. The check after the await lets the first
    // one in, and the second returns that persona instead of its own component.
    const component = this.live.has(cid) ? null : await this.editor.newComponent('QZ_AIConceptBuilder_ID');
    const record = this.getRecord(cid);
    if (!record || this.live.has(cid) || !component) return this.live.get(cid);
    const persona = component as QZ_AIConceptBuilder_ID;
    // Edits made in the component come back through change() and so reach the section and the
    // co-editors.
    const keep = (values: PersonaValues) => this.change('upsert', { cid, ...textsOf(values) });
    const eid = record.eid || persona.eid;
    Object.assign(persona, { cid, eid, keep }, valuesOf(record));
    this.live.set(cid, persona);
    // Writes the section alone: change() would also send a sync and mark the project as changed,
    // though the user has edited nothing.
    if (!record.eid) this.keepRecord('upsert', { cid, eid });
    return persona;
  }

  /** Co-editors get this one alone, so that two who add or change some at once keep them all. */
  private change(op: 'upsert' | 'delete', record: SidebarRecord): void {
    const { editor } = this;
    if (!editor.EDITOR) return;
    this.keepRecord(op, record);
    this.follow();
    qz_main.rtc?.sidebarConceptBuilderSync(op, record);
    QZ_ChangeManager.CHANGED(true);
    editor.redraw();
  }

  private keepRecord(op: 'upsert' | 'delete', record: SidebarRecord): void {
    const { editor } = this;
    editor.keepSection(sidebarSection, changeSidebarPersonas(editor.projectSections.get(sidebarSection), { op, record }));
  }
}

/**
 * Null and undefined become empty texts, so a cleared value still overwrites the old one: {
 * sharedMemory: true, ownerCid: null } gives { sharedMemory: 'true', ownerCid: '' }.
 */
const textsOf = (values: object): Record<string, string> =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [name, String(value ?? '')]));

/**
 * Names the fields that are booleans, with the value each takes when its record has no text for
 * it.
 */
const isOnAtFirst: Record<string, boolean> = { memoryEnabled: true, sharedMemory: false, showModelSelect: true };

/** The values of a persona's record. One without an owner leaves out the fields of the owner. */
export function valuesOf({ cid: _, eid: _eid, fontSize, ...record }: SidebarRecord): PersonaValues {
  const texts = Object.entries(record)
    .filter(([name, text]) => !(name in isOnAtFirst) && (text || !name.startsWith('owner')))
    .map(([name, text]) => [name, text || (name === 'starterQuestions' ? '[]' : '')]);
  // An empty or absent text falls back to the default, and other texts are true only when they
  // read 'true': memoryEnabled '' gives true, 'false' gives false.
  const flags = Object.entries(isOnAtFirst).map(([name, isOn]) => {
    const text = record[name as keyof typeof record];
    return [name, text ? text === 'true' : isOn];
  });
  // '18' gives 18, while 'abc' and '0' give 16. An empty or absent size adds no fontSize.
  const size = fontSize && { fontSize: Number.parseInt(fontSize, 10) || 16 };
  return { ...Object.fromEntries([...texts, ...flags]), ...size };
}
