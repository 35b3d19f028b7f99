/**
 * Gives each way in which a project file can fail a short name and a sentence for the user. Code
 * throws `ProjectFileError` with a name, or passes whatever it has caught through `from`, which
 * sorts system errors by their code.
 */
const sentences = {
  foreign: 'This file is not a Quazel project.',
  damaged: 'The project file is damaged and cannot be opened.',
  unsafe: 'The project file wants to write outside its own folder, so it was not opened.',
  oversized: 'The project file would unpack to far more than a project holds, so it was not opened.',
  incomplete: 'The working copy of the project is incomplete, so the project file was left as it is.',
  full: 'The disk is full. The project file was left as it is.',
  forbidden: 'You have no permission to write here. The project file was left as it is.',
  busy: 'Another window has this project file open.',
  missing: 'The project file or its folder no longer exists.',
  failed: 'The disk could not be read or written. The project file was left as it is.',
};

/**
 * Taken from the keys, so a new problem cannot be without its sentence.
 */
export type ProjectFileProblem = keyof typeof sentences;

/** Why a project file could not be opened or saved; the message is the sentence that the user reads. */
export class ProjectFileError extends Error {
  constructor(
    readonly problem: ProjectFileProblem,
    options?: ErrorOptions,
  ) {
    super(sentences[problem], options);
    this.name = 'ProjectFileError';
  }

  static from(error: unknown): ProjectFileError {
    // A problem that is known already keeps its name: an `unsafe` thrown deep inside does not
    // become `failed` on its way out.
    if (error instanceof ProjectFileError) return error;
    const { code = '' } = error as NodeJS.ErrnoException;
    // A full disk gives ENOSPC and so `full`; a code that is not in the table, or none, gives
    // `failed`.
    const problem = problemOfCode[code] ?? 'failed';
    // The sentence for the user does not tell what happened.
    if (problem === 'failed') console.error(error);
    return new ProjectFileError(problem, { cause: error });
  }
}

/**
 * Several codes share a problem, since the user is told the same for each.
 */
const problemOfCode: Record<string, ProjectFileProblem> = {
  ENOSPC: 'full',
  EDQUOT: 'full',
  EFBIG: 'full',
  EACCES: 'forbidden',
  EPERM: 'forbidden',
  EROFS: 'forbidden',
  ENOENT: 'missing',
  ENOTDIR: 'missing',
};
