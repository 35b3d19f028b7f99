import { type ChildProcess, execFile, fork } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, readdirSync, rmSync, statSync, utimesSync } from 'node:fs';
import { mkdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { CodeEvent } from '#contract/ai/agent-frames.ts';
import type { CodeRequest } from '#contract/ai/code-requests.ts';
import { Apps } from '../automations/apps.ts';
import { Connections } from '../connectors/Connections.ts';
import { type GitHubSignIn, isRepository } from '../connectors/github.ts';
import { isNamed } from '../managers/sharing/Members.ts';
import { Refusal, sentenceOf } from '../Refusal.ts';
import type { RoomSocket } from '../rooms/Rooms.ts';
import type { Service } from '../Service.ts';
import type { UserRow } from '../store/Accounts.ts';
import { Trash } from '../store/Trash.ts';

/** What the program of the agents hears, and what it says. */
export type ToAgents = { readonly window: string; readonly request: CodeRequest } | { readonly window: string; readonly hasLeft: true };
export interface FromAgents {
  readonly window: string;
  readonly sid: string;
  readonly event: CodeEvent;
}

const run = promisify(execFile);

/**
 * Coding agents that work on this machine, each in a copy of a repository. They can run whatever their user allows here, so only the accounts
 * have them that whoever runs the service has named.
 */
export class CloudAgents {
  /** The running programs, by user, project and session. */
  private readonly programs = new Map<string, Promise<ChildProcess>>();
  private readonly folder: string;

  constructor(private readonly service: Service) {
    this.folder = join(service.folder, 'code');
    service.lifetime.addEventListener('abort', () => {
      for (const program of this.programs.values()) void program.then((child) => child.disconnect()).catch(() => {});
    });
  }

  isAllowed(user: UserRow): boolean {
    return isNamed(user, process.env.QZ_CLOUD_CODERS);
  }

  get isSetUp(): boolean {
    return Boolean(process.env.QZ_BRIDGE_CODE) && this.program !== undefined;
  }

  /** The bridge, which the build puts beside the service. */
  private get program(): string | undefined {
    const { pagesFolder } = this.service;
    const file = pagesFolder && join(pagesFolder, '..', 'node', 'bridge.js');
    return file && existsSync(file) ? file : undefined;
  }

  async take(socket: RoomSocket, request: CodeRequest): Promise<void> {
    const { user } = socket.data.caller;
    const key = `${user.username} ${socket.data.projectId} ${request.sid}`;
    const tell = (event: CodeEvent) => this.service.rooms.answer(socket, { cmd: 'codesession', sid: request.sid, event });
    try {
      if (!this.isAllowed(user)) throw new Refusal('Cloud sessions are not open to you yet.');
      const started = this.programs.get(key) ?? (request.t === 'code-open' ? this.start(key, user, request.repo?.fullName) : undefined);
      const program = await started;
      if (!program) return;
      const window = socket.id;
      if (request.t === 'code-open') {
        const hear = (said: FromAgents) => {
          if (said.window === window) tell(said.event);
        };
        program.on('message', hear);
        socket.once('disconnect', () => {
          program.off('message', hear);
          if (program.connected) program.send({ window, hasLeft: true } satisfies ToAgents);
        });
      }
      if (program.connected) program.send({ window, request } satisfies ToAgents);
    } catch (error) {
      if (!(error instanceof Refusal)) this.service.report(`A coding agent could not start: ${(error as Error).message}`);
      tell({ e: 'end', error: sentenceOf(error as Error) });
    }
  }

  private start(key: string, user: UserRow, repository: string | undefined): Promise<ChildProcess> {
    const starting = this.launch(key, user, repository);
    this.programs.set(key, starting);
    const forget = () => this.programs.get(key) === starting && this.programs.delete(key);
    starting.then((program) => program.once('exit', forget), forget);
    return starting;
  }

  private async launch(key: string, user: UserRow, repository = ''): Promise<ChildProcess> {
    const { program } = this;
    if (!this.isSetUp || !program) throw new Refusal('Cloud sessions are not set up on this server yet.');
    if (!isRepository(repository)) throw new Refusal('Pick a repository.');
    const { app } = this.service.use(Apps).connected(user, 'github');
    const { token } = this.service.use(Connections).signInOf(user, app) as GitHubSignIn;
    const env = environmentFor(token);
    const folder = join(this.folder, createHash('sha256').update(`${key} ${repository}`).digest('hex').slice(0, 32));
    if (!existsSync(folder)) await this.clone(repository, folder, env);
    utimesSync(folder, new Date(), new Date());
    // The program ends with the service, which holds its channel.
    return fork(program, ['--served'], {
      cwd: folder,
      env: { ...env, QZ_BRIDGE_CODE: process.env.QZ_BRIDGE_CODE },
      stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
    });
  }

  private async clone(repository: string, folder: string, env: NodeJS.ProcessEnv): Promise<void> {
    const half = `${folder}.half`;
    await rm(half, { recursive: true, force: true });
    await mkdir(this.folder, { recursive: true, mode: 0o700 });
    try {
      await run('git', ['clone', '--', `${gitHost()}/${repository}.git`, half], { env, timeout: 200_000 });
    } catch {
      await rm(half, { recursive: true, force: true });
      throw new Refusal(`The repository ${repository} could not be fetched.`);
    }
    await rename(half, folder);
  }

  /** A working copy that nobody has used for as long as the trash keeps things is removed: it may hold work that is nowhere else. */
  tidy(): void {
    if (!existsSync(this.folder)) return;
    const { limit } = this.service.use(Trash);
    for (const name of readdirSync(this.folder)) {
      const folder = join(this.folder, name);
      const isOld = statSync(folder).mtimeMs < limit;
      if (isOld && this.programs.size === 0) rmSync(folder, { recursive: true, force: true });
    }
  }
}

const gitHost = () => process.env.QZ_GITHUB_GIT || 'https://github.com';

/** Git finds the sign-in in it, so that it stands in no command and no file. Nothing of the service's own settings is there. */
function environmentFor(token: string): NodeJS.ProcessEnv {
  const own = Object.entries(process.env).filter(([name]) => !/^(?:QZ_|npm_|GIT_)/.test(name));
  const header = `Authorization: Basic ${Buffer.from(`x-access-token:${token}`).toString('base64')}`;
  return {
    ...Object.fromEntries(own),
    GIT_TERMINAL_PROMPT: '0',
    GIT_CONFIG_COUNT: '1',
    GIT_CONFIG_KEY_0: `http.${gitHost()}/.extraHeader`,
    GIT_CONFIG_VALUE_0: header,
  };
}
