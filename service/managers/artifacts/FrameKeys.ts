import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { join } from 'node:path';
import type { Caller } from '../../base/Caller.ts';
import { cookieName } from '../../base/origins.ts';
import type { Service } from '../../Service.ts';
import { frameKeyFile } from '../../store/Backups.ts';
import type { Tables } from '../../store/Database.ts';
import { PublicLinks } from '../../store/PublicLinks.ts';
import { hashSecret, readKeyFile } from '../../store/secrets.ts';
import { Artifacts } from './Artifacts.ts';

export const frameKeyTables: Tables = {
  frameSecret: 'CREATE TABLE frameSecret (only INTEGER PRIMARY KEY CHECK (only = 1), secret BLOB NOT NULL)',
  'the secret of frames has a file of its own': 'DROP TABLE frameSecret',
};

interface Guest {
  readonly projectid: string;
  readonly username: string | null;
  /** When the account was made: once its user has another address, somebody else may come under this one. */
  readonly since?: number | undefined;
  /** The hash of the sign-in with which the key ends. One from an older version has none. */
  readonly signIn?: string | undefined;
  /** What opens the link for a visitor. */
  readonly cookies: string;
  readonly expires: number;
}

/** Longer than a window stays open. */
const week = 7 * 86_400_000;
const [cipher, wordLength, tagLength] = ['aes-256-gcm', 12, 16] as const;

/**
 * Applications and prototypes run under hosts of their own, which get no cookie of the service. So each window that opens a project gets a
 * key, by which the service knows at every request who it is, and whether they may still see the project. Only the service can read it: the
 * application sees it too. The token of an application only names it.
 */
export class FrameKeys {
  private readonly secret: Uint8Array;

  constructor(private readonly service: Service) {
    this.secret = readKeyFile(join(service.folder, frameKeyFile));
  }

  /** Without a user it is for a visitor of the project's link. */
  give(projectid: string, caller?: Pick<Caller, 'user' | 'credentials'>, cookies = ''): string {
    const own = cookies.split('; ').filter((cookie) => cookie.startsWith(`${cookieName(`visit-${projectid}`)}=`));
    const { username = null, createDate: since } = caller?.user ?? {};
    const signIn = caller && hashSecret(caller.credentials.password);
    const guest: Guest = { projectid, username, since, signIn, cookies: own.join('; '), expires: Date.now() + week };
    const word = randomBytes(wordLength);
    const writing = createCipheriv(cipher, this.secret, word);
    const written = Buffer.concat([writing.update(JSON.stringify(guest)), writing.final()]);
    return Buffer.concat([word, writing.getAuthTag(), written]).toString('base64url');
  }

  /** Whether somebody may see an application: what lies in a project is for its present members and the visitors of its link. */
  admits(key: string, cid: string, token: string): boolean {
    return this.service.use(Artifacts).projectsOf(cid, token).some(this.sightOf(key));
  }

  /** Answers what says of a project whether it shows to whoever has this key. */
  sightOf(key: string): (project: { id: string }) => boolean {
    const guest = this.read(key);
    if (!guest || guest.expires < Date.now()) return () => false;
    const { accounts, projects } = this.service;
    const { projectid, username, cookies, signIn } = guest;
    if (username === null) {
      const isVisitor = this.service.use(PublicLinks).visit(projectid, cookies) !== undefined;
      return ({ id }) => isVisitor && id === projectid;
    }
    if (signIn !== undefined && !accounts.holds(signIn)) return () => false;
    const user = accounts.find(username);
    const isSame = user?.isActive === 1 && (guest.since ?? user.createDate) === user.createDate;
    return ({ id }) => isSame && projects.find(user, id) !== undefined;
  }

  private read(key: string): Guest | undefined {
    const bytes = Buffer.from(key, 'base64url');
    if (bytes.length <= wordLength + tagLength) return undefined;
    try {
      const reading = createDecipheriv(cipher, this.secret, bytes.subarray(0, wordLength), { authTagLength: tagLength });
      reading.setAuthTag(bytes.subarray(wordLength, wordLength + tagLength));
      return JSON.parse(String(Buffer.concat([reading.update(bytes.subarray(wordLength + tagLength)), reading.final()])));
    } catch {
      return undefined;
    }
  }
}
