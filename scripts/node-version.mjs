// Imported before all else: an older Node fails at the first line that it does not know.
const { node } = process.versions;
const [major = 0, minor = 0] = node.split('.').map(Number);
const doesRun = major > 22 || (major === 22 && minor >= 12) || (major === 20 && minor >= 19);
if (!doesRun) {
  console.error(`Quazel needs Node 24, and this is Node ${node}: https://nodejs.org/en/download says how to get it.`);
  process.exit(1);
}
