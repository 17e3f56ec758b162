// What to do with records from before the first release, whose tables were made by other migrations. They can be copied
// as the last version before it left them.

const olderThanThat = '如果复制失败，说明记录更早：请先用提交 d3d5345 的程序打开它们一次'

export const olderFolder = (folder: string) => `${folder} 中的记录来自首个正式版本之前，不能直接使用，也没有被改动。
要保留这些记录，请依次执行以下命令，再重新启动：
  mkdir old-data
  mv ${folder}/database old-data/
  npm run copy-records -- old-data ${folder}
${olderThanThat}（DATA_DIR=old-data npm start），再重新复制。
不需要的话，请把 ${folder} 移到别处，再重新启动。`

export const olderDatabase = `DATABASE_URL 中的记录来自首个正式版本之前，不能直接使用，也没有被改动。
要保留这些记录，请新建一个空的数据库，执行以下命令，再用新的地址启动：
  npm run copy-records -- "$DATABASE_URL" 新数据库的地址
${olderThanThat}，再重新复制。
不需要的话，请直接用空的数据库启动。`
