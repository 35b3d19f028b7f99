/*
 * Keeps the brand kits of teams: a row for each kit, with colors and logos as JSON, and a file for
 * each logo. Reading goes through rowFor, which hides kits of other teams, and changing through
 * companyToChange, which also asks for the right to manage. Saving first writes the files of new
 * logos and then merges and stores the row in one transaction, so two people can save the same kit
 * at once. A logo gets into a project as a copy in its picture library.
 */
import { randomUUID } from 'node:crypto';
import { rm, writeFile } from 'node:fs/promises';
import { buffer } from 'node:stream/consumers';
import type { BrandAnswers, BrandFields, KitBefore, KitPayload } from '#contract/brand-kit-calls.ts';
import { type BrandKit, type BrandLogo, kindOfLogo, largestLogo, logoKinds, mostBrandColors } from '#contract/brand-kits.ts';
import { Beside } from '../../base/Beside.ts';
import type { Caller } from '../../base/Caller.ts';
import { examine } from '../../base/requests.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { addToLibrary, listLibrary } from '../pictures/library.ts';
import { TeamMembers } from '../sharing/TeamMembers.ts';
import { mergeKit } from './merge-kit.ts';

/**
 * The address is not stored, since it depends on where the service runs; describe adds it.
 */
type KeptLogo = Omit<BrandLogo, 'url'>;

interface Row extends Pick<BrandKit, 'id' | 'name' | 'headingFont' | 'bodyFont' | 'notes'> {
  company: string;
  /** As JSON. */
  colors: string;
  /**
   * As JSON too, a list of KeptLogo.
   */
  logos: string;
}

/**
 * Used for reading and for saving, so a new field has to be added here and in Row together.
 */
const columns = 'id, company, name, headingFont, bodyFont, notes, colors, logos';

/**
 * Serves both as the key of the stored file and as the end of its address, so a change here loses
 * the logos already stored.
 */
export const logoPath = (kitId: string, logoId: string): string => `brandkits/${kitId}/${logoId}`;

/** Why a kit is not saved, with the field that is to be mended. */
class KitRefusal extends Refusal {
  constructor(
    message: string,
    readonly field: 'name',
  ) {
    super(message);
  }
}

/** The brands of teams. The members of a team use them; its owner and the administrators of the owner's workspaces look after them. */
export class BrandKits {
  constructor(private readonly service: Service) {}

  /** Nothing for one that the user may not see. */
  find(user: UserRow, id: string): BrandKit | undefined {
    const row = this.rowFor(user, id);
    return row && this.describe(user, row);
  }

  list(caller: Caller, projectId: string): BrandAnswers['list'] {
    const company = this.service.use(TeamMembers).teamIn(caller.user, projectId);
    // The rowid settles the order of kits with the same name, which would otherwise be left open.
    const rows = this.service.database.all<Row>(`SELECT ${columns} FROM brandKits WHERE company = ? ORDER BY folded(name), rowid`, company);
    return { kits: rows.map((row) => this.describe(caller.user, row)), canManage: this.mayManage(caller.user, company) };
  }

  /** Saves a kit. When two people change one at once, both keep what they have changed. */
  async save(
    caller: Caller,
    { kit, before, projectid, newid = randomUUID() }: { kit: KitPayload; before?: KitBefore; projectid?: string; newid?: string },
  ): Promise<BrandKit> {
    const { database, files } = this.service;
    const { user } = caller;
    const id = kit.id || newid;
    // A window may choose the id of a new kit itself. If a kit with that id exists by now, the
    // right to change that kit counts; otherwise the team of the project does. A kit.id that no
    // longer exists is refused with 404 and not created again.
    const companyNow = () => {
      const isThere = database.get('SELECT 1 FROM brandKits WHERE id = ?', id) !== undefined;
      return this.companyToChange(caller, isThere ? id : kit.id, projectid);
    };
    // Refuses before any file is written. The result is dropped, because the transaction asks
    // again after the waiting.
    companyNow();
    if (!kit.name) throw new KitRefusal('Give the kit a name.', 'name');
    // Reading pictures takes time, in which others may save: what is there is only asked afterwards.
    const added: KeptLogo[] = [];
    try {
      // Only logos with a dataUrl are new. Those with an id are already stored and are sorted out
      // in mergeLogos.
      for (const logo of kit.logos) if ('dataUrl' in logo) added.push(await this.keepLogo(user, id, logo));
      // Nothing in here waits, so the row that is read is still the present one when the merged
      // row is saved.
      return database.transaction(() => {
        const company = companyNow();
        const present = this.rowFor(user, id);
        const logos: KeptLogo[] = present ? JSON.parse(present.logos) : [];
        const { name, colors, headingFont, bodyFont, notes } = kit;
        const written = { name, colors, headingFont, bodyFont, notes };
        // A merge needs both the state that the user started from and a stored row. Otherwise what
        // was sent is taken as it is.
        const merged = before && present ? mergeKit(before, written, { ...present, colors: JSON.parse(present.colors) }) : written;
        const row: Row = {
          id,
          company,
          ...merged,
          colors: JSON.stringify(merged.colors.slice(0, mostBrandColors)),
          logos: JSON.stringify(mergeLogos(kit, before, logos, added)),
        };
        // The row comes before the deletion of old files below, so a failed save leaves the logos
        // that are still in use.
        database.save('brandKits', columns, row);
        const saved = this.describe(user, row);
        // Somebody else may just be bringing others.
        for (const old of logos) if (!saved.logos.some((logo) => logo.id === old.id)) files.delete(logoPath(id, old.id));
        return saved;
      });
    } catch (error) {
      // Nothing refers to these files when the save has failed. The logos that were there before
      // are not touched.
      for (const logo of added) files.delete(logoPath(id, logo.id));
      throw error;
    }
  }

  /** The pictures that projects have of its logos stay. */
  remove(caller: Caller, id: string): void {
    // Called for its refusals alone: 404 for a kit that the user cannot see, 403 for one that they
    // may only use.
    this.companyToChange(caller, id);
    this.service.database.run('DELETE FROM brandKits WHERE id = ?', id);
    this.service.files.deleteFolder(`brandkits/${id}`);
  }

  /** Answers the picture of a logo in the library of a project, which gets it once. */
  async place(caller: Caller, { kitId, logoId, projectid }: BrandFields<'place'>): Promise<BrandAnswers['place']> {
    const { files } = this.service;
    // Goes through find, so a logo from a kit of another team is refused like one that does not
    // exist.
    const logo = this.find(caller.user, kitId)?.logos.find(({ id }) => id === logoId);
    const file = logo && files.find(logoPath(kitId, logoId));
    if (!file) throw new Refusal('This logo is no longer there.', 404);
    // The ending tells windows that a vector picture is its own thumbnail.
    const id = `brand-${logoId}${file.type === 'image/svg+xml' ? '.svg' : ''}`;
    // The id is made from that of the logo, so a second placing finds the first picture. A
    // function, as the library is read again after the adding.
    const found = () => listLibrary(this.service, caller.project(projectid)).find((image) => image.id === id);
    if (!found()) {
      // Only adding needs the right to edit and to upload. If the logo is already in the library,
      // access to the project is enough.
      caller.project(projectid, 'Editor', { needs: 'canUploadImage' });
      const location = files.incoming();
      try {
        // The library takes an upload with a location, so the stored logo is first copied to a
        // place of its own and the kit keeps its file.
        await writeFile(location, await buffer(file.read()), { flush: true });
        await addToLibrary(caller, projectid, id, logo.name, { location, name: logo.name, type: file.type, size: file.size }, true);
      } finally {
        // With force, a file that is no longer there is no error.
        await rm(location, { force: true });
      }
    }
    const image = found();
    if (!image) throw new Refusal('The logo could not be added to this project.');
    return { image: { ...image, createDate: image.createDate.toISOString() } };
  }

  /**
   * The company is taken out of the row here and is not part of the answer; it only decides
   * canEdit.
   */
  private describe(user: UserRow, { company, colors, logos, ...row }: Row): BrandKit {
    return {
      ...row,
      colors: JSON.parse(colors),
      canEdit: this.mayManage(user, company),
      logos: (JSON.parse(logos) as KeptLogo[]).map((logo) => ({ ...logo, url: `${this.service.url}files/${logoPath(row.id, logo.id)}` })),
    };
  }

  private rowFor(user: UserRow, id: string): Row | undefined {
    const row = this.service.database.get<Row>(`SELECT ${columns} FROM brandKits WHERE id = ?`, id);
    // A kit of another team looks the same as a missing one, so an id does not tell whether the
    // kit exists.
    return row && this.service.use(TeamMembers).isInTeam(user, row.company) ? row : undefined;
  }

  /** The company that owns the kit, or is to own it, if the user may change its kits. */
  private companyToChange(caller: Caller, id: string, projectId = ''): string {
    // The project only counts without an id. An existing kit stays with its company, whatever
    // project it is changed from.
    const company = id ? this.rowFor(caller.user, id)?.company : this.service.use(TeamMembers).teamIn(caller.user, projectId);
    if (!company) throw new Refusal('This brand kit is no longer there.', 404);
    if (!this.mayManage(caller.user, company)) throw new Refusal('You may not change the brand kits of this team.', 403);
    return company;
  }

  private mayManage({ username }: UserRow, company: string): boolean {
    // Two ways to the right: owning the company, or being an Admin or Owner in a space of the
    // company that its owner has created and that is not deleted. Spaces which other members have
    // created give no right.
    const sql = `
      SELECT 1 FROM companies WHERE id = $company AND owner = $username
      UNION ALL SELECT 1 FROM companies JOIN spaces ON clientid = companies.id AND creator = owner JOIN spaceMembers ON spaceid = spaces.id
      WHERE companies.id = $company AND userid = $username AND type IN ('Admin', 'Owner') AND deletedon IS NULL`;
    // One row is enough, so it does not matter that somebody can match both halves.
    return this.service.database.get(sql, { username, company }) !== undefined;
  }

  /**
   * Turns a data URL into a stored file and answers its record. The content decides on the type,
   * not what the data URL says of itself.
   */
  private async keepLogo(user: UserRow, kitId: string, given: { name: string; dataUrl: string; dark: boolean; icon?: boolean }) {
    // A text that does not fit the pattern gives empty content, which is refused below as no
    // picture.
    const [, base64] = /^data:[^,]*;base64,([\w+/=]*)$/.exec(given.dataUrl) ?? [];
    const content = Buffer.from(base64 ?? '', 'base64');
    // Measured after decoding, as base64 is about a third longer than the file.
    if (content.length > largestLogo) throw new Refusal('That file is too big. Logos can be up to 5 MB.');
    const location = this.service.files.incoming();
    try {
      await writeFile(location, content, { flush: true });
      // Content that cannot be examined gets the type '', which is not in logoTypes, and so ends
      // in the same refusal.
      const { type } = await examine(location).catch(() => ({ type: '' }));
      // An SVG is replaced by what cleanSvg answers. Any other type keeps the very same buffer,
      // which the comparison below relies on.
      const kept = type === 'image/svg+xml' ? Buffer.from(await this.service.use(Beside).run('cleanSvg', content.toString())) : content;
      if (!logoTypes.has(type) || kept.length === 0)
        throw new Refusal('This logo is no picture. Choose a PNG, JPEG, WebP, GIF or SVG file.');
      // Compares the buffers by identity: only a cleaned SVG is a new one and has to be written
      // again.
      if (kept !== content) await writeFile(location, kept, { flush: true });
      const { dark, icon } = given;
      // An icon is never dark as well, so that each logo has one place.
      const logo: KeptLogo = { id: randomUUID(), name: given.name || 'Logo', dark: dark && !icon, ...(icon && { icon }) };
      // The size is that of the content as kept, which for an SVG can differ from what was sent.
      this.service.files.keep(logoPath(kitId, logo.id), { location, type, size: kept.length }, user);
      return logo;
    } finally {
      // Runs for refused logos too, so none stays behind in the incoming place.
      await rm(location, { force: true });
    }
  }
}

const logoTypes: ReadonlySet<string> = new Set(['image/png', 'image/jpeg', 'image/webp', 'image/gif', 'image/svg+xml']);

/** A place of a logo is a field too: one that the user has left as it was is as others have it now. */
function mergeLogos(
  { logos }: KitPayload,
  before: KitBefore | undefined,
  present: readonly KeptLogo[],
  added: readonly KeptLogo[],
): KeptLogo[] {
  // Decides place by place and gives at most one logo for each. A new upload wins over everything
  // else.
  return logoKinds.flatMap((kind) => {
    const isOfKind = (logo: { dark?: boolean; icon?: boolean }) => kindOfLogo(logo) === kind;
    const fresh = added.find(isOfKind);
    if (fresh) return [fresh];
    // A logo that is just being uploaded has no id yet and counts as '', the same as an empty
    // place.
    const idOf = (all: KitPayload['logos'] | undefined) => {
      const logo = all?.find(isOfKind);
      return logo && 'id' in logo ? logo.id : '';
    };
    const [kept, now] = [idOf(logos), present.find(isOfKind)];
    // The user has not touched this place, so the stored one counts. If they started with A and
    // still send A while somebody has saved B, B stays; if it has been emptied since, it stays
    // empty.
    if (before && idOf(before.logos) === kept) return now ? [now] : [];
    // The user has changed this place. An id that is no longer stored, or '' for a logo that was
    // taken away, leaves it empty.
    const chosen = present.find(({ id }) => id === kept);
    // The logo may come from another place, so dark and icon follow the new one: a logo that is
    // moved to the dark place is stored with dark as true.
    return chosen ? [{ id: chosen.id, name: chosen.name, dark: kind === 'dark', ...(kind === 'icon' && { icon: true as const }) }] : [];
  });
}
