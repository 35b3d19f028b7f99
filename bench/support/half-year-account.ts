import { join } from 'node:path';
import type { QZ_AtelionManager } from '#contract/managers/QZ_AtelionManager.ts';
import type { QZ_RevisionManager } from '#contract/managers/QZ_RevisionManager.ts';
import { openSqlite } from '#service/store/sqlite.ts';
import { amount } from '../benchmark.ts';
import { discussedBoard, halfYearBoard, longDocument, longTable, toolBoard, workBoard } from './half-year.ts';
import { startSignedIn } from './start-signed-in.ts';

/** The large boards of the account, by their ids. */
const large = {
  wall: () => discussedBoard(amount(3000, 60)),
  tools: () => toolBoard(amount(300, 15)),
  work: () => workBoard(amount(200, 16)),
  orders: () => longTable(amount(10_000, 50)),
  report: () => longDocument(amount(60, 2)),
};
const days = 180;

/**
 * The built application with a team's account as it is after half a year: in one workspace 600 boards, beside them the large ones `wall`, `tools`,
 * `work`, `orders` and `report`, and of each of these a revision for each day.
 */
export async function startHalfYear() {
  const program = await startSignedIn();
  const { service, user, profile, addBoard } = program;
  await service.manager<QZ_AtelionManager>('QZ_AtelionManager').create(user.company, { id: 'Research', title: 'Research' }, user);
  const small = halfYearBoard(amount(60, 5));
  const boards = Array.from({ length: amount(600, 10) }, (_, index) => addBoard(`board${index}`, small, 'Research'));
  await Promise.all(boards);
  const revisions = service.manager<QZ_RevisionManager>('QZ_RevisionManager');
  for (const [projectid, form] of Object.entries(large)) {
    const data = form();
    await addBoard(projectid, data, 'Research');
    await revisions.addRevision(user, { id: 'today', pageid: 'first', projectid, note: '', auto: true }, data);
  }
  spreadOverDays(join(profile, 'service', 'service.db'));
  return program;
}

/** Of the one revision of each large board makes one for each day: the service would date them all today. */
function spreadOverDays(file: string): void {
  const sqlite = openSqlite(file);
  const columns = 'projectid, pageid, note, creator, auto, data, compressedData';
  sqlite.exec(`WITH RECURSIVE days (day) AS (SELECT 0 UNION ALL SELECT day + 1 FROM days WHERE day < ${days})
    INSERT INTO revisions (${columns}, id, createDate) SELECT ${columns}, 'day' || day, createDate - day * 86400000
    FROM days, revisions WHERE id = 'today' ORDER BY day DESC;
    DELETE FROM revisions WHERE id = 'today'`);
  sqlite.close();
}
