export interface RecordLine {
  name: string
  text?: string | null
  note?: string | null
  /** The quantity or amount. */
  end?: string
  /** Address of the picture. */
  picture?: string
  /** Address of the thumbnail, if the picture isn't stored on this server. */
  smallPicture?: string
}
