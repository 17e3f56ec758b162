interface HelpPost {
  typeName: string
  subject: string
}

/** Groups help posts by type and numbers them within each group. The type "2. 客户" becomes "客户". */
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
