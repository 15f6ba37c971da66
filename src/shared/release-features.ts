/** Feature flags of this release: parts that are not ready for everybody are switched off here. */
export const RELEASE_FEATURES = { inbox: true, memory: true, showcase: true };
