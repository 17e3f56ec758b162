/** Kinds of articles and what people read on their tabs. */
export const articleKinds = { upgrade: '最新更新', news: '新闻动态', help: '快速入门' } as const

export type ArticleKind = keyof typeof articleKinds
