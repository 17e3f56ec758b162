/**
 * Timeout for each step of a journey, in milliseconds. A minute shows soon what is broken; `.ci/run` also has to pass
 * on slow and busy machines.
 */
export const stepTimeout = process.env.PATIENT_TESTS ? 300_000 : 60_000
