export { setAside } from './set-aside';
export { writeFileAtomic, writeFileAtomicSync } from './write-file-atomic';
