/**
 * The address of the cloud service that accounts sign in to, fixed for each build. Empty means that this build has no
 * cloud account: nobody can sign in and no request is relayed.
 */
export const CLOUD_BASE_URL: string = '';
