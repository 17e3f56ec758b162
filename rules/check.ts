export const requirementLevels = { 不填: 0, 选填: 1, 必填: 2 } as const
/** Whether an inspection's remark, photos or videos are left out, optional or required. */
export type Requirement = (typeof requirementLevels)[keyof typeof requirementLevels]

export const requirementName = (flag: number | string) => Object.keys(requirementLevels)[Number(flag)] ?? ''

interface PointRequirements {
  remarkFlag: Requirement
  imgFlag: Requirement
  videoFlag: Requirement
}

/** Result for one entry of an inspection's checklist; `value` is empty if nobody checked it. */
export interface ItemResult {
  name: string
  value: 'Y' | 'N' | ''
  detail: string
}

/**
 * Returns a message if the inspection lacks a remark, photo or video that its inspection point requires. Any file
 * counts as a photo or video.
 */
export function missingEntryMessage(
  { remarkFlag, imgFlag, videoFlag }: PointRequirements,
  { remark, fileList }: { remark: string; fileList: readonly unknown[] },
) {
  if (remarkFlag === 2 && !remark.trim()) return '请填写巡检情况说明'
  if (imgFlag === 2 && !fileList.length) return '请上传图片'
  if (videoFlag === 2 && !fileList.length) return '请上传视频'
}
