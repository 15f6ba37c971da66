/*
 * Holds the words around the charts and the choices of the period filter, in English and Chinese.
 * Fixed labels are strings, and texts with a figure are functions, so that each language can place
 * the number and its unit in its own way. No type compares the two languages here, so a key added
 * to one must be added to the other.
 */
import { plural } from '../../lib/plural';
import type { DateRange } from '../../services/analytics/filters';

/** The words of the dashboard: what stands around the charts, and the figures above them. */
export const DASHBOARD_TEXT = {
  en: {
    overview: 'Overview',
    vaultHealth: 'Vault Health',
    writing: 'Writing',
    folder: 'Folder:',
    tag: 'Tag:',
    period: 'Period:',
    all: 'All',
    refreshData: 'Refresh data',
    noDataAvailable: 'No data available. Select a vault first.',
    noNotes: 'There are no notes to count.',

    notes: 'Notes',
    words: 'Words',
    links: 'Links',
    tags: 'Tags',
    noteSize: 'Size of Notes',
    notesPerWeek: 'Notes/Week',
    // Expects a percentage and not a fraction: booksAnalogy turns 40,000 words into 50 before it
    // calls this.
    partOfBook: (percent: number) => `~${percent}% of a book`,
    // A string, because a number would lose the decimal of "1.0".
    books: (count: string) => `~${count} books`,

    currentStreak: 'Current Streak',
    longestStreak: 'Longest Streak',
    thisWeek: 'Words in New Notes, This Week',
    thisMonth: 'This Month',
    dailyAverage: 'Daily Avg (30d)',
    dayCount: (days: number) => `${days}d`,
    // Only the English text needs plural; the Chinese one has the same form for 1 and 5.
    noteCount: (count: number) => plural(count, 'note'),
    wordCount: (words: string) => `${words} w`,

    orphanRate: 'Orphan Rate',
    brokenLinks: 'Broken Links',
    staleRate: 'Stale Rate',
    healthScore: 'Health Score',
    basedOn: 'Based on orphan rate, broken links, staleness, and link density',
  },
  zh: {
    overview: '概览',
    vaultHealth: '知识库健康度',
    writing: '写作',
    folder: '文件夹：',
    tag: '标签：',
    period: '时间：',
    all: '全部',
    refreshData: '刷新数据',
    noDataAvailable: '暂无数据。请先选择一个知识库。',
    noNotes: '没有可统计的笔记。',

    notes: '笔记',
    words: '字数',
    links: '链接',
    tags: '标签',
    noteSize: '笔记大小',
    notesPerWeek: '每周新增笔记',
    partOfBook: (percent: number) => `约为一本书的 ${percent}%`,
    books: (count: string) => `约 ${count} 本书`,

    currentStreak: '当前连续天数',
    longestStreak: '最长连续天数',
    thisWeek: '本周新笔记字数',
    thisMonth: '本月',
    dailyAverage: '日均（30 天）',
    dayCount: (days: number) => `${days} 天`,
    noteCount: (count: number) => `${count} 篇笔记`,
    wordCount: (words: string) => `${words} 字`,

    orphanRate: '孤立率',
    brokenLinks: '断链',
    staleRate: '陈旧率',
    healthScore: '健康评分',
    basedOn: '根据孤立率、断链、陈旧程度和链接密度计算',
  },
};

/**
 * The value is what the filter works with, and the label is found under the key of the language.
 * The type rejects an unknown range but does not notice one that is left out of the list.
 */
export const DATE_OPTIONS: { value: DateRange; en: string; zh: string }[] = [
  { value: '7d', en: 'Last 7 days', zh: '最近 7 天' },
  { value: '30d', en: 'Last 30 days', zh: '最近 30 天' },
  { value: '90d', en: 'Last 90 days', zh: '最近 90 天' },
  { value: '1y', en: 'Last year', zh: '最近一年' },
  { value: 'all', en: 'All time', zh: '全部时间' },
];
