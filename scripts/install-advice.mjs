/**
 * Turns the raw output of a failed npm into one sentence that the user can act on. Each entry
 * pairs a pattern of error codes with its advice, and output that none of them matches is handed
 * back as it came.
 */
const again = 'Then run "npm start" again: what is here already is not downloaded twice.';

/** What npm writes when it fails, and what helps. */
const advices = [
  {
    of: /ENOSPC|EDQUOT/,
    say: 'The disk is full. Quazel needs about 2 GB: make room on it.',
  },
  {
    of: /SELF_SIGNED_CERT|UNABLE_TO_(GET|VERIFY)|CERT_|certificate/,
    say: 'Something between this computer and the packages signs the traffic itself, as some companies do. Ask for its certificate, and name it with "npm config set cafile FILE".',
  },
  {
    of: /E407|ENOTFOUND|EAI_AGAIN|ECONNREFUSED|ECONNRESET|ENETUNREACH|EHOSTUNREACH|ETIMEDOUT|ERR_SOCKET_TIMEOUT/,
    say: 'The packages could not be downloaded. Is this computer online? If it reaches the internet through a proxy, name that with "npm config set proxy http://HOST:PORT".',
  },
  {
    of: /EACCES|EPERM|EROFS/,
    say: 'npm may not write here. Does this folder, or its own folder ~/.npm, belong to another user, as after "sudo npm"?',
  },
  {
    of: /gyp ERR/,
    say: 'A package has nothing ready for this computer and must be compiled, which needs Python and a C++ compiler: on Debian "sudo apt-get install build-essential python3".',
  },
];

/** @param {string} output of an npm that has failed */
export function adviseOn(output) {
  // The first match wins, so order counts: output with both ENOSPC and "gyp ERR" is told of the
  // full disk, not of a missing compiler.
  const advice = advices.find(({ of }) => of.test(output));
  return advice ? `${advice.say} ${again}` : output;
}
