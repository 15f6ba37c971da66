/*
 * Holds the words of the charts in English and Chinese, as fixed strings or as functions that set
 * values into a sentence. The check at the end of the table demands an object for each language
 * but does not compare their keys, so a new key has to be added to both by hand. The English word
 * for the root folder is also the value that nameFolder compares with, so rewording it would stop
 * the translation of that folder.
 */
import type { Language } from '../../../../../shared/types/settings';
import { localeOf } from '../../../lib/language';
import { plural } from '../../../lib/plural';

/** The words of the charts, most of which are painted on a canvas. */
export const CHART_TEXT = {
  en: {
    /** For numbers and dates. */
    locale: localeOf('en'),

    notes: 'Notes',
    words: 'Words',
    /** Notes that lie in no folder; the index calls it so. */
    rootFolder: 'root',
    noExtension: '(no ext)',

    trend: 'Trend',
    fileTypes: 'File Types',
    activityHeatmap: 'Activity Heatmap',
    distribution: 'Distribution',
    paretoTags: 'Pareto (Tags)',
    count: 'Count',
    cumulativePercent: 'Cumulative %',

    contentFreshness: 'Content Freshness',
    // The number of notes and the percentage arrive as strings, so the caller settles their
    // rounding and grouping.
    bandShare: (age: string, notes: string, percent: string) =>
      `${age}: ${plural(notes, 'note')} (${percent}%)`,
    bandCount: (age: string, notes: string) => `${age}: ${notes}`,
    lengthDistribution: 'Note Length Distribution',
    linkDensity: 'Link Density by Folder',
    averageLinks: 'Avg Links',
    averageLinksAre: 'Avg Links: ',
    tagHealth: 'Tag Health',
    usageAxis: 'Usage (notes)',
    ageAxis: 'Avg Age (days)',
    // Takes the bare number, unlike bandShare, and leaves the form of the noun to plural.
    usage: (notes: number) => `Usage: ${plural(notes, 'note')}`,
    averageAge: (days: number) => `Avg age: ${plural(days, 'day')}`,

    orphanNotes: 'Orphan Notes',
    topOrphanNotes: 'Orphan Notes (Top 20)',
    noOrphanNotes: 'No orphan notes found. Great job!',
    name: 'Name',
    folder: 'Folder',
    openNote: 'Open note',

    weeklyOutput: 'Weekly Output (24 weeks)',
    movingAverage: '4-week MA',
    weekdayPattern: 'Day-of-Week Pattern',
    notesCreated: 'Notes Created',
    creationTimeline: 'Creation Timeline (90 days)',
    // This and the next three join label and value in one string, while averageLinksAre is a label
    // alone, ending in a blank so that a value can follow.
    dateIs: (date: string) => `Date: ${date}`,
    notesAre: (count: string) => `Notes: ${count}`,
    wordsAre: (count: string) => `Words: ${count}`,
    folderIs: (name: string) => `Folder: ${name}`,

    noTag: 'None of these notes has a tag.',
    noSharedTag: 'No tag is on two of these notes.',
    noFullFolder: 'No folder has three of these notes.',
  },
  zh: {
    locale: localeOf('zh'),

    notes: '笔记',
    words: '字数',
    rootFolder: '根目录',
    noExtension: '（无扩展名）',

    trend: '趋势',
    fileTypes: '文件类型',
    activityHeatmap: '活动热力图',
    distribution: '分布',
    paretoTags: '帕累托图（标签）',
    count: '计数',
    cumulativePercent: '累计 %',

    contentFreshness: '内容新鲜度',
    // Chinese nouns have no plural form, so the number goes in directly: the values 3 and 12 give
    // "3 篇笔记（12%）" after the age.
    bandShare: (age: string, notes: string, percent: string) => `${age}：${notes} 篇笔记（${percent}%）`,
    bandCount: (age: string, notes: string) => `${age}：${notes}`,
    lengthDistribution: '笔记长度分布',
    linkDensity: '各文件夹的链接密度',
    averageLinks: '平均链接数',
    averageLinksAre: '平均链接数：',
    tagHealth: '标签健康度',
    usageAxis: '使用次数（笔记）',
    ageAxis: '平均未更新天数',
    usage: (notes: number) => `使用：${notes} 篇笔记`,
    // Speaks of days without an update, in line with ageAxis, where the English says age.
    averageAge: (days: number) => `平均 ${days} 天未更新`,

    orphanNotes: '孤立笔记',
    topOrphanNotes: '孤立笔记（前 20 篇）',
    noOrphanNotes: '没有孤立笔记，做得很好！',
    name: '名称',
    folder: '文件夹',
    openNote: '打开笔记',

    weeklyOutput: '每周产出（24 周）',
    movingAverage: '4 周移动平均',
    weekdayPattern: '星期分布',
    notesCreated: '新建笔记',
    creationTimeline: '新建时间线（90 天）',
    dateIs: (date: string) => `日期：${date}`,
    notesAre: (count: string) => `笔记：${count}`,
    wordsAre: (count: string) => `字数：${count}`,
    folderIs: (name: string) => `文件夹：${name}`,

    noTag: '这些笔记都没有标签。',
    noSharedTag: '这些笔记中没有两篇使用同一标签。',
    noFullFolder: '没有文件夹包含三篇这样的笔记。',
  },
} satisfies Record<Language, object>;
/**
 * The English entry sets the shape that the chart builders rely on; its texts count as plain
 * strings, so the Chinese ones fit the same type.
 */
export type ChartText = typeof CHART_TEXT.en;

/** The folder of a note as the index calls it, in words. */
export const nameFolder = (folder: string, { rootFolder }: { rootFolder: string }): string =>
  folder === CHART_TEXT.en.rootFolder ? rootFolder : folder;
