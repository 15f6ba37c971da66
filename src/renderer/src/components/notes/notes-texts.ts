/**
 * Holds the words of the notes view in English and Chinese. The English object sets the shape, and
 * NOTES_TEXT joins both under their language codes, so that components pick a set by the current
 * language.
 */
const en = {
  loading: 'Loading notes…',
  noNotes: 'No notes in your vault yet',
  noteNotFound: 'Note not found: ',
  noteNotFoundHint: 'This wiki-link target does not exist yet',
  folders: 'Folders',
  notes: 'Notes',

  root: 'All Notes',
  // 1 gives "1 note", while 0 and 2 give "0 notes" and "2 notes".
  count: (count: number) => `${count} note${count === 1 ? '' : 's'}`,
  empty: 'No notes here',
  emptyHint: 'Pick another folder on the left',
  recursive: 'Recursive',
  flat: 'This level',
  sortRecent: 'Recent',
  sortOldest: 'Oldest',
  sortTitle: 'A-Z',
  sortRecentHint: 'Recently modified first (click to switch)',
  sortOldestHint: 'Oldest first (click to switch)',
  sortTitleHint: 'Sort by title (click to switch)',

  noNote: 'Select a note to read',
  noNoteHint: 'Click any note in the middle column',
  back: 'Back to the list',
  openFolder: 'Reveal in folder',
  loadError: 'Failed to load',
};

/**
 * Typed by the English texts: a key that is added there and not here fails the type check.
 */
const zh: typeof en = {
  loading: '加载笔记…',
  noNotes: 'Vault 里还没有笔记',
  noteNotFound: '未找到笔记：',
  noteNotFoundHint: '该双链目标尚不存在',
  folders: '文件夹',
  notes: '笔记',

  root: '所有笔记',
  count: (count) => `${count} 篇笔记`,
  empty: '此文件夹暂无笔记',
  emptyHint: '在左侧选择其他文件夹',
  recursive: '递归',
  flat: '仅本层',
  sortRecent: '最近',
  sortOldest: '最早',
  sortTitle: 'A-Z',
  sortRecentHint: '最近修改在前（点击切换）',
  sortOldestHint: '最早修改在前（点击切换）',
  sortTitleHint: '按标题排序（点击切换）',

  noNote: '选择一篇笔记开始阅读',
  noNoteHint: '在中间栏点击任意笔记即可预览',
  back: '返回列表',
  openFolder: '打开所在文件夹',
  loadError: '加载失败',
};

export const NOTES_TEXT = { en, zh };
