/** What a job has to say stays until it is read, however long that takes, and a newer result takes its place. */
export const noticeOf = (jobId: string) => ({ id: `job-${jobId}`, persistent: true })
