/**
 * How long a journey waits for one thing, in milliseconds. What is broken says so within a minute, but CI also runs on slow
 * and busy machines.
 */
export const longestWait = process.env.PATIENT_TESTS ? 300_000 : 60_000
