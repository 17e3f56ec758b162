interface HelpPost {
  typeName: string
  subject: string
}

/** Help posts under their types, numbered within each; a type's own number ("2. 客户") is not shown. */
export function groupHelpPosts<Post extends HelpPost>(posts: Post[]) {
  const groups = new Map<string, Post[]>()
  for (const post of posts) {
    const typeName = post.typeName.replace(/\s/g, '').replace(/^[^.]*\./, '')
    const itemList = groups.get(typeName) ?? []
    groups.set(typeName, itemList)
    itemList.push({ ...post, typeName, subject: `${itemList.length + 1}. ${post.subject}` })
  }
  return [...groups].map(([typeName, itemList]) => ({ typeName, itemList }))
}
