/*
 * Keeps the shared templates of frames in three tables: categories, templates with their current
 * version number, and the page and assets of each submitted version. Readers list templates, find
 * one and have its pictures copied to a project, and drafts show only to staff. Staff submit, edit
 * and publish. A submission stores its files first and its rows afterwards, under a slug that
 * stays the same from version to version. The methods for staff do not check the caller's role
 * themselves, so whoever calls them has to.
 */
import { buffer } from 'node:stream/consumers';
import type { z } from 'zod';
import {
  type CategoriesAnswer,
  type CuratorCategory,
  type CuratorTemplate,
  frameTemplateFolder,
  type staffActions,
  type TemplateFrame,
  type TemplateStatus,
  type TemplatesAnswer,
  type templateQuery,
} from '#contract/frame-templates.ts';
import { slugOf } from '#contract/slug.ts';
import type { Caller } from '../../base/Caller.ts';
import { withPicture } from '../../base/one-at-a-time.ts';
import { sharp } from '../../base/sharp.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import type { UserRow } from '../../store/Accounts.ts';
import { copyAssets, findAssets, giveAssets, readAssets } from '../packs/assets.ts';
import { isStaff } from '../packs/Store.ts';
import { startingCategories, startingFrameTemplates } from './content/index.ts';

/**
 * A row of `frameTemplates`, found by `frame` and `slug` together. `v` is the newest version; the
 * pages of submitted versions lie in `frameTemplateVersions`.
 */
interface Row {
  frame: TemplateFrame;
  slug: string;
  name: string;
  category: string;
  groupName: string;
  tags: string;
  status: TemplateStatus;
  v: number;
  w: number;
  h: number;
}

type Submission = z.output<typeof staffActions.submit>;
type Query = z.output<z.ZodObject<typeof templateQuery>>;

/** The largest width of a picture, in pixels. */
const widest = 800;

/** Proportions that differ by less are the same. */
const sameShape = 'w * $h BETWEEN h * $w * 0.99 AND h * $w * 1.01';

/** The templates of frames, which all users share. Others see one once staff have published it. */
export class FrameTemplates {
  /** What the service starts with is put in once: what staff have changed or withdrawn stays so. */
  constructor(private readonly service: Service) {
    const { database } = service;
    database.transaction(() => {
      // Categories go in before the templates that name them. `list` joins the two tables, so a
      // template without its category would not appear there.
      for (const { frame, id, name } of startingCategories)
        database.run('INSERT OR IGNORE INTO frameCategories (frame, id, name) VALUES (?, ?, ?)', frame, id, name);
      for (const { frame, slug, name, category, group, tags, page } of startingFrameTemplates)
        database.run(
          `INSERT OR IGNORE INTO frameTemplates (frame, slug, name, category, groupName, tags, status, v, w, h)
           VALUES (?, ?, ?, ?, ?, ?, 'published', 1, ?, ?)`,
          frame,
          slug,
          name,
          category,
          group,
          tags,
          page.w,
          page.h,
        );
    });
  }

  /**
   * Gives the categories in which this user would find at least one template, and whether some
   * template has the proportions of `w` and `h`.
   */
  categories(user: UserRow, frame: TemplateFrame, w = 0, h = 0): CategoriesAnswer {
    const { database } = this.service;
    // SQLite has no booleans, so the flag goes in as 0 or 1.
    const known = { frame, isStaff: Number(isStaff(user)) };
    // Within the inner query the bare `category` is the column of `frameTemplates`, while
    // `category.id` belongs to the outer table.
    const sql = `
      SELECT id, name FROM frameCategories AS category WHERE frame = $frame AND EXISTS (
        SELECT 1 FROM frameTemplates WHERE frame = $frame AND category = category.id AND (status = 'published' OR $isStaff))
      ORDER BY category.rowid`;
    const fits = `SELECT 1 FROM frameTemplates WHERE frame = $frame AND (status = 'published' OR $isStaff) AND ${sameShape}`;
    // Without a size the comparison would be 0 between 0 and 0, which holds for every template, so
    // zero has to be ruled out beforehand.
    return {
      categories: database.all(sql, known),
      fits: w > 0 && h > 0 && database.get(fits, { ...known, w, h }) !== undefined,
      staff: isStaff(user),
    };
  }

  /** Lists templates. Those with the proportions that are asked for come first. */
  list(user: UserRow, { frame, category, q, shape, w = 0, h = 0, cursor, limit }: Query): TemplatesAnswer {
    // These fragments become part of the SQL text, while what the user typed travels as
    // parameters. For `fits`, a frame of 400 by 800 accepts a template of 201 by 400: 160800 lies
    // between 158400 and 161600.
    const shapes = { '': '1', fits: sameShape, square: 'w = h', upright: 'w < h', wide: 'w > h' };
    // `$category` may hold several ids separated by commas. The added commas make only whole ids
    // match, so `card` is not found in `cards,lists`. Ending the order with the rowid makes it
    // unambiguous, which paging by offset needs. Without a size `sameShape` holds for each row and
    // leaves the order to the other columns.
    const rows = this.service.database.all<Row>(
      `SELECT frameTemplates.* FROM frameTemplates JOIN frameCategories AS own ON own.frame = frameTemplates.frame AND own.id = category
       WHERE frameTemplates.frame = $frame AND (status = 'published' OR $isStaff) AND ($w >= 0 AND $h >= 0) AND ${shapes[shape]}
         AND ($category = '' OR instr(',' || $category || ',', ',' || category || ','))
         AND hasWords(frameTemplates.name || ' ' || tags || ' ' || groupName || ' ' || own.name, $q)
       ORDER BY ${sameShape} DESC, own.rowid, groupName, frameTemplates.rowid LIMIT $count OFFSET $cursor`,
      {
        frame,
        w,
        h,
        category,
        q,
        cursor,
        count: limit + 1,
        isStaff: Number(isStaff(user)),
      },
    );
    const cards = rows.slice(0, limit).map(({ category, slug, v, name, groupName, w, h, status }) => ({
      category,
      slug,
      v,
      name,
      group: groupName,
      size: [w, h] as [number, number],
      thumb: `${category}/${slug}/v${v}/thumb.webp`,
      ...(status !== 'published' && { isDraft: true as const }),
    }));
    // One row more than `limit` was read to learn whether more follow: with cursor 40 and limit
    // 20, a 21st row gives `next` 60, and without it there is no `next`.
    return { cards, ...(rows.length > limit && { next: cursor + limit }) };
  }

  /** Nothing for one that the user may not see. */
  find(user: UserRow, frame: string, slug: string): Row | undefined {
    const row = this.service.database.get<Row>('SELECT * FROM frameTemplates WHERE frame = ? AND slug = ?', frame, slug);
    return row && (row.status === 'published' || isStaff(user)) ? row : undefined;
  }

  /** The project gets the pictures of a template. */
  async give(caller: Caller, frame: string, slug: string, v: number, projectId: string): Promise<void> {
    const sql = 'SELECT assets FROM frameTemplateVersions WHERE frame = ? AND slug = ? AND v = ?';
    // `find` comes first because the table of versions has no status: a draft gives nothing to
    // ordinary users. `v` may be older than the current version, and one that was never stored is
    // passed over silently.
    const kept = this.find(caller.user, frame, slug) && this.service.database.get<{ assets: string }>(sql, frame, slug, v);
    if (kept) await giveAssets(caller, readAssets(kept.assets), projectId);
  }

  // Calls of the staff

  curated(frame: TemplateFrame): CuratorCategory[] {
    // Unlike `categories`, this includes categories that have no template yet. The groups are read
    // once and then divided among them.
    const { database } = this.service;
    const groups = database.all<{ category: string; groupName: string }>(
      "SELECT DISTINCT category, groupName FROM frameTemplates WHERE frame = ? AND groupName != '' ORDER BY groupName",
      frame,
    );
    return database.all<CuratorCategory>('SELECT id, name FROM frameCategories WHERE frame = ? ORDER BY rowid', frame).map((category) => ({
      ...category,
      groups: groups.flatMap((each) => (each.category === category.id ? each.groupName : [])),
    }));
  }

  read(frame: TemplateFrame, slug: string): CuratorTemplate {
    const { name, tags, category, groupName, status } = this.need(frame, slug);
    return { name, tags, category, group: groupName, status };
  }

  edit({ frame, slug, name, category, categoryName, group, tags }: z.output<typeof staffActions.edit>): void {
    // The template is checked first, so that a vanished one does not leave a new category behind.
    this.need(frame, slug);
    this.needCategory(frame, category, categoryName);
    const sql = 'UPDATE frameTemplates SET name = ?, category = ?, groupName = ?, tags = ? WHERE frame = ? AND slug = ?';
    // The slug stays even if the name changes, since the folders and the rows of versions are
    // filed under it.
    this.service.database.run(sql, name, category, group, tags, frame, slug);
  }

  setStatus({ frame, slug, status }: z.output<typeof staffActions.status>): void {
    this.need(frame, slug);
    this.service.database.run('UPDATE frameTemplates SET status = ? WHERE frame = ? AND slug = ?', status, frame, slug);
  }

  /** Adds a template, which waits until it is published. If the category has one of that name, it is the next version of that. */
  async submit(caller: Caller, given: Submission): Promise<string> {
    const { database, files } = this.service;
    const { frame, name, category, categoryName, group, tags, page, w, h, preview } = given;
    // A missing or unreadable picture ends the call here, before anything is stored.
    const picture = await this.pictureOf(caller, given);
    const same = 'SELECT slug, v FROM frameTemplates WHERE frame = ? AND category = ? AND folded(name) = folded(?)';
    const before = database.get<Pick<Row, 'slug' | 'v'>>(same, frame, category, name);
    const slug = before?.slug ?? this.freeSlug(frame, name);
    // A first submission gets version 1; if the current one is 3, this becomes 4 in a folder of
    // its own, and the files of version 3 stay.
    const v = (before?.v ?? 0) + 1;
    const folder = `${frameTemplateFolder(frame)}${slug}/v${v}`;
    await files.save(`${folder}/thumb.webp`, 'image/webp', picture);
    if (preview) await files.save(`${folder}/preview.mp4`, 'video/mp4', Buffer.from(preview, 'base64'));
    // `findAssets` reads the stored text of a frame, so the page gets that form.
    const assets = copyAssets(this.service, findAssets(caller, encodeURIComponent(JSON.stringify(page))), folder);
    // The rows come after the files: if saving the picture fails, no row points to it.
    database.transaction(() => {
      this.needCategory(frame, category, categoryName);
      database.run(
        'INSERT INTO frameTemplateVersions (frame, slug, v, page, assets) VALUES (?, ?, ?, ?, ?)',
        frame,
        slug,
        v,
        JSON.stringify(page),
        JSON.stringify(assets),
      );
      // For a template that exists, the name, category and status stay as they are. A new version
      // of a published template is therefore published at once; only a new template begins as a
      // draft.
      database.run(
        `INSERT INTO frameTemplates (frame, slug, name, category, groupName, tags, status, v, w, h)
         VALUES ($frame, $slug, $name, $category, $group, $tags, 'draft', $v, $w, $h)
         ON CONFLICT DO UPDATE SET groupName = $group, tags = $tags, v = $v, w = $w, h = $h`,
        { frame, slug, name, category, group, tags, v, w, h },
      );
    });
    return slug;
  }

  private need(frame: TemplateFrame, slug: string): Row {
    const row = this.service.database.get<Row>('SELECT * FROM frameTemplates WHERE frame = ? AND slug = ?', frame, slug);
    if (!row) throw new Refusal('This template is no longer there.', 404);
    return row;
  }

  /**
   * With a name, adds the category unless it exists, and an existing one keeps its old name.
   * Without a name the category must already be there.
   */
  private needCategory(frame: TemplateFrame, category: string, name: string): void {
    const { database } = this.service;
    if (name) database.run('INSERT OR IGNORE INTO frameCategories (frame, id, name) VALUES (?, ?, ?)', frame, category, name);
    if (!database.get('SELECT 1 FROM frameCategories WHERE frame = ? AND id = ?', frame, category))
      throw new Refusal('This category is no longer there.');
  }

  /**
   * Slugs are unique within a frame, across its categories. If `card` and `card-2` are taken, the
   * result is `card-3`.
   */
  private freeSlug(frame: TemplateFrame, name: string): string {
    const plain = slugOf(name) || 'template';
    const isTaken = (slug: string) =>
      this.service.database.get('SELECT 1 FROM frameTemplates WHERE frame = ? AND slug = ?', frame, slug) !== undefined;
    let slug = plain;
    for (let count = 2; isTaken(slug); count++) slug = `${plain}-${count}`;
    return slug;
  }

  /** The picture of a template, without the title bar of the frame. */
  private async pictureOf({ user }: Caller, { picture, shot, cropTop }: Submission): Promise<Buffer> {
    const exported = shot ? this.service.files.find(`app/lattico/fileexport/${shot}.png`) : undefined;
    const isOwn = exported?.uploader === user.username;
    // A picture sent along wins over an export. An export by another user counts as missing and
    // gets the same refusal.
    const source = picture ? Buffer.from(picture, 'base64') : exported && isOwn ? await buffer(exported.read()) : undefined;
    if (!source) throw new Refusal('The picture of the template is missing.');
    try {
      return await withPicture(user, async () => {
        const { width, height } = await sharp(source).metadata();
        // At least one row of pixels has to remain: for a height of 600 and a `cropTop` of 900,
        // `top` is 599.
        const top = Math.min(Math.round(cropTop), height - 1);
        // The cut comes before the scaling because `cropTop` counts pixels of the source. What
        // remains is fitted into 800 by 800, so 1600 by 1200 becomes 800 by 600, and smaller
        // pictures keep their size.
        const cut = sharp(source).extract({ left: 0, top, width, height: height - top });
        return cut.resize(widest, widest, { fit: 'inside', withoutEnlargement: true }).webp().toBuffer();
      });
    } catch {
      throw new Refusal('The picture of the template cannot be read.');
    }
  }
}
