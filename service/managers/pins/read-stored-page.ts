import { inTime, ofLargePages } from '../../base/in-time.ts';
import { Refusal } from '../../Refusal.ts';
import type { VisitedProject } from '../../store/PublicLinks.ts';
import { unpackedNow } from '../../store/searched.ts';
import { openSqlite } from '../../store/sqlite.ts';
import { packedToKeep } from '../projects/with-text.ts';
import { pageForVisitors } from './for-visitors.ts';

interface StoredPage {
  /** That of the database: a long text would take the memory of the service several times on its way through. */
  readonly path: string;
  readonly projectid: string;
  readonly eid: string;
  readonly visit: Pick<VisitedProject, 'enableComments'>;
  readonly takesCompressed: boolean;
}

/** In characters, of what is sent: the largest answer, and the largest to a window that does not take it compressed. */
const [largest, largestPlain] = [2 ** 26, 2 ** 24];

/** The text of a saved page as visitors get it; null for one that was deleted a moment ago. */
export async function readStoredPage({ path, projectid, eid, visit, takesCompressed }: StoredPage) {
  const data = readText(path, projectid, eid);
  if (data === undefined) return null;
  const text = inTime(() => pageForVisitors(visit, data), ofLargePages);
  const answer = takesCompressed ? await packedToKeep(text) : { data: text };
  const size = 'compressedData' in answer ? answer.compressedData.length : text.length;
  if (takesCompressed ? size <= largest : size <= largestPlain) return answer;
  const where = takesCompressed ? '' : ' in a window that was opened long ago. Please load it again';
  throw new Refusal(`This page is too large to be shown to visitors${where}.`);
}

/** Has the file open no longer than that takes: a service that ends or starts meanwhile needs it for itself. */
function readText(path: string, projectid: string, eid: string): string | undefined {
  const sqlite = openSqlite(path, { readOnly: true });
  try {
    const sql = 'SELECT data, compressedData FROM pages WHERE projectid = ? AND eid = ? AND deleteDate IS NULL';
    const page = sqlite.prepare(sql).get(projectid, eid) as { data: string; compressedData: string } | undefined;
    return page?.compressedData ? String(unpackedNow(page.compressedData)) : page?.data;
  } finally {
    sqlite.close();
  }
}
