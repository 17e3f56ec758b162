const passwordCharacters = 'abcdefghijklmnopqrstuvwxyz0123456789'

/** Label for the choice of who is notified when files are uploaded to a folder. */
export function uploadNoticeLabel(choice: string | null | undefined) {
  if (!choice) return '无'
  return choice === 'owner' ? '拥有人' : '所有人'
}

/** Four random characters for a share link. */
export function createSharePassword() {
  return Array.from({ length: 4 }, randomCharacter).join('')
}

function randomCharacter(): string {
  const [byte] = crypto.getRandomValues(new Uint8Array(1))
  const fairBytes = 256 - (256 % passwordCharacters.length)
  return byte < fairBytes ? passwordCharacters[byte % passwordCharacters.length] : randomCharacter()
}
