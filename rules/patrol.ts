const requirementNames = ['不填', '选填', '必填']

/** Whether a patrol point's entry is left out (0), optional (1) or required (2). */
export function requirementName(flag: number | string) {
  return requirementNames[Number(flag)] ?? ''
}
