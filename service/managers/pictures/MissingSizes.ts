import { createWriteStream } from 'node:fs';
import { rm } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import { setTimeout as wait } from 'node:timers/promises';
import type { ProjectRecord } from '#contract/records/ProjectRecord.ts';
import { withPicture } from '../../base/one-at-a-time.ts';
import { isDiskFull } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { projectFolder } from '../../store/Files.ts';
import { examinePicture, writeSizes } from './sizes.ts';

type Place = Pick<ProjectRecord, 'id' | 'company'> & { readonly image: string };

/** Makes the smaller sizes of pictures that came without them, one after the other, with time between them for everybody else. */
export class MissingSizes {
  private making: Promise<void> | undefined;

  constructor(private readonly service: Service) {}

  /** Makes the sizes after a while: a user who has just started the service or brought a project waits for other things. */
  makeSoon(): void {
    const { lifetime, report } = this.service;
    wait(20_000, undefined, { ref: false, signal: lifetime })
      .then(() => this.make())
      .catch((error) => lifetime.aborted || report(`Smaller sizes of pictures are missing: ${error.message}`));
  }

  /** Answers when none is missing any more. */
  make(): Promise<void> {
    this.making ??= this.makeAll().finally(() => {
      this.making = undefined;
    });
    return this.making;
  }

  private async makeAll(): Promise<void> {
    for (let next = this.next(); next; next = this.next()) {
      const start = performance.now();
      await this.makeOf(next);
      await wait(performance.now() - start, undefined, { ref: false, signal: this.service.lifetime });
    }
  }

  private next(): Place | undefined {
    return this.service.database.get<Place>(
      `SELECT projects.id, company, images.id AS image FROM images JOIN projects ON projects.id = projectid
       WHERE hasSizes = 0 AND type = 'image' ORDER BY images.createDate DESC LIMIT 1`,
    );
  }

  private async makeOf({ id, image, ...place }: Place): Promise<void> {
    const { files, database } = this.service;
    const folder = `${projectFolder({ id, ...place })}/images`;
    const original = files.find(`${folder}/${image}`);
    const location = files.incoming();
    const examined =
      original &&
      (await withPicture({ username: '' }, async () => {
        await pipeline(original.read(), createWriteStream(location));
        return examinePicture({ location, type: original.type });
      })
        .catch((error) => {
          // One that cannot be read stays as it is. For the others there is another time.
          if (isDiskFull(error)) throw error;
        })
        .finally(() => rm(location, { force: true })));
    const putSizes = examined && (await writeSizes(files, examined.sizes));
    database.transaction(() => {
      // The picture may have been deleted or replaced meanwhile.
      const isThere = database.run('UPDATE images SET hasSizes = 1 WHERE projectid = ? AND id = ? AND hasSizes = 0', id, image);
      if (isThere) putSizes?.(folder, image);
    });
  }
}
