export { numberedPath } from './numbered-path';
export { setAside } from './set-aside';
export { removeLeftovers, writeFileAtomic, writeFileAtomicSync } from './write-file-atomic';
