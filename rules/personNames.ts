import { comparableName } from './names'

/** Surnames, without rare ones that begin many other words, such as 时 in 时薪 and 全 in 全勤. */
const surnames =
  '赵钱孙李周吴郑王冯陈褚卫蒋沈韩杨朱秦尤许何吕施张孔曹严华金魏陶姜戚谢邹喻柏窦章云苏潘葛奚范彭郎鲁韦昌马苗凤花方俞任袁柳鲍史唐费廉岑' +
  '薛雷贺倪汤滕殷罗毕郝邬安常乐于傅皮卞齐康伍余卜顾孟黄穆萧尹姚邵湛汪祁毛禹狄米贝臧伏戴谈宋茅庞熊纪舒屈项祝董梁杜阮蓝闵席季麻强贾路娄危' +
  '江童颜郭梅盛林刁钟徐邱骆高夏蔡田樊胡凌霍虞万支柯管卢莫房裘缪干解应宗丁宣邓郁单杭洪包诸左石崔吉钮龚程嵇邢裴陆荣翁荀惠甄曲封芮储靳糜井' +
  '段富巫乌焦巴弓牧山谷车侯宓仲伊宫宁仇栾甘厉戎祖武符刘景詹束龙叶幸郜黎薄印宿白怀蒲索赖卓蔺屠蒙池乔胥闻莘党翟谭贡劳逄姬申扶堵冉宰郦雍桑' +
  '桂濮牛寿边燕冀浦尚农温庄晏柴瞿阎慕连茹习宦艾鱼向古易廖庾居衡步都耿满匡文寇阙欧沃蔚隆巩聂晁敖融冷辛阚简饶曾沙鞠丰关蒯查荆游竺权盖桓' +
  '丘代付佟冼仝兰占商亓岳战揭楚涂牟肖苑苟覃迟邸鄢闫阳'
const longSurnames = '欧阳|上官|司马|诸葛|司徒|夏侯|皇甫|尉迟|公孙|慕容|令狐|长孙|宇文|端木|东方|南宫'
const [character, capitalised] = ['\\p{Script=Han}', '\\p{Lu}[\\p{L}.]*']
const kinds = [
  `([${surnames}]|${longSurnames})${character}{1,2}`,
  `[小老阿大]${character}|${character}{1,2}[哥姐叔姨嫂]`,
  `${character}+·[${character}·]+`,
  `${capitalised}( ${capitalised})+`,
]
const names = new RegExp(`^(${kinds.join('|')})(\\(.*)?$`, 'u')

/**
 * Recognises names such as 张伟, 小王, 阿迪力·买买提 and "John Smith". Other words may look like a name, too: 安装, 高温.
 * Tries them with and without spaces: "张 伟" is 张伟, but "John Smith" needs the space.
 */
export const looksLikeName = (text: string) => names.test(comparableName(text)) || names.test(text)
