import type { OpenedProject } from '../../../../contract/main/files.ts';
import { QZ_Project } from '../records/QZ_Project.ts';
import { shell } from '../shell.ts';

/** The project of the open file, as an editor loads and stores it. The file itself changes when the file controller saves. */
export class FileStore {
  constructor(
    private readonly opened: OpenedProject,
    private readonly title: string,
  ) {}

  async open(): Promise<QZ_Project> {
    const { id, projectXml: data } = this.opened;
    return Object.assign(new QZ_Project(), { id, data, title: this.title });
  }

  saveProject({ data }: { readonly data: string }): Promise<void> {
    return shell.writeProjectText('project.xml', data);
  }

  async loadPage(eid: string): Promise<{ eid: string; name: string; data: string } | null> {
    const data = await shell.readProjectText(`pages/${eid}.xml`);
    return data === undefined ? null : { eid, name: '', data };
  }

  async savePage({ eid }: { readonly eid: string }, text: string): Promise<Date> {
    await shell.writeProjectText(`pages/${eid}.xml`, text);
    return new Date();
  }

  /** A file is saved as a whole: it has no page that its project does not list. */
  async findOrphans(): Promise<[]> {
    return [];
  }
}
