/**
 * Declares `gfm` as a Turndown plugin, so that its import type-checks.
 */
declare module '@joplin/turndown-plugin-gfm' {
  import type TurndownService from 'turndown';

  export const gfm: TurndownService.Plugin;
}
