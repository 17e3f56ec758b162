/** The beginning of a text that somebody has typed, on one line. Counts characters, so that no emoji is cut in half. */
export function excerpt(text: string, maxLength: number) {
  const characters = [...text.trim().replace(/\s+/g, ' ')]
  return characters.slice(0, maxLength).join('') + (characters.length > maxLength ? '…' : '')
}

/** An approver's reason as the end of a notice: "，理由：缺发票". Returns "" if none was typed. */
export function reasonText(remark: string) {
  const reason = excerpt(remark, 100)
  return reason && `，理由：${reason}`
}

/** Joins a name and a quantity: "帐篷2个", but "防尘口罩N95 2个", which would otherwise read as 952 masks. */
export const withQuantity = (name: string, quantity: string) =>
  name + (/(?!\p{Script=Han})[\p{L}\p{N}]\p{M}*$/u.test(name) ? ' ' : '') + quantity
